interface RenderRequest {
  requestId: string;
  jobId: string;
}

export interface FrameRenderRequest extends RenderRequest {
  kind: 'frame';
  /** Of the sequence. */
  frame: number;
}

/** Asks for the next bytes of a WAV file with the mixed sound of the export. */
export interface AudioRenderRequest extends RenderRequest {
  kind: 'audio';
}

export interface FileRenderRequest<Kind extends 'captions' | 'lut'> extends RenderRequest {
  kind: Kind;
  /** The file to write. */
  path: string;
}

/** Asks the window, during an export of the main process, for a piece that only the window can make. */
export type HostRequest = FrameRenderRequest | AudioRenderRequest | FileRenderRequest<'captions'> | FileRenderRequest<'lut'>;

/** Of the socket for bytes: a name, the bytes in pieces, an empty text, and so on. */
export const UPLOAD_PATH = '/upload';

/** Pictures of a film that are those of a file, one after the other, with nothing done to them. They needn't be sent. */
export interface FileStretch {
  path: string;
  /** The first one, counted at the film's rate from the file's beginning. */
  start: number;
  frames: number;
}

export interface HostResponse {
  requestId: string;
  /**
   * The path of the file that was written, or what stands for the next pictures; null where there is nothing or no more. Bytes are
   * uploaded under the request's name.
   */
  value: string | FileStretch | null;
  error?: string;
}
