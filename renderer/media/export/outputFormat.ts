import type { OutputFormat } from 'mediabunny';
import { MovOutputFormat, Mp4OutputFormat, Output, StreamTarget, WebMOutputFormat } from 'mediabunny';

export type VideoContainer = 'mp4' | 'mov' | 'webm' | 'mkv';

/** Takes a file piece by piece, each at its byte offset; later pieces may lie over earlier ones. */
export interface ExportSink {
  /** Resolves once the bytes are written. */
  write(position: number, bytes: Uint8Array): Promise<void>;
}

function outputFormatFor(container: VideoContainer): OutputFormat {
  if (container === 'webm' || container === 'mkv') return new WebMOutputFormat();
  return container === 'mov' ? new MovOutputFormat() : new Mp4OutputFormat();
}

/** A file to be encoded, written in large pieces. */
export function openOutput(container: VideoContainer, sink: ExportSink): Output {
  const writable = new WritableStream<{ position: number; data: Uint8Array }>({
    write: ({ position, data }) => sink.write(position, data),
  });
  return new Output({ format: outputFormatFor(container), target: new StreamTarget(writable, { chunked: true }) });
}
