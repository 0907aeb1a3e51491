import type { ServerResponse } from 'node:http';
import { FrameDecoder } from '../../../../packages/app-core/media/frameDecoder';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import type { MediaFiles } from '../../../../packages/app-core/pages/media';
import type { Route } from '../../../../packages/desktop-shell/privateOrigin';
import { rational } from '../../../core/time/rational';

/** Pixels along a side, frames a second, and streams at once, far above what a window asks for. */
const LONGEST_SIDE = 16_384;
const FASTEST = 1000;
const MOST_RUNS = 64;

/** A whole number that a question names, within limits. */
function wholeIn(question: URLSearchParams, name: string, least: number, most: number): number {
  const value = Number(question.get(name));
  if (!Number.isInteger(value) || value < least || value > most) throw new Error(`no such ${name}`);
  return value;
}

function rateIn(question: URLSearchParams) {
  const rate = rational(wholeIn(question, 'num', 1, 1e9), wholeIn(question, 'den', 1, 1e9));
  if (rate.num / rate.den > FASTEST) throw new Error('no such rate');
  return rate;
}

function answer(reply: ServerResponse, type: string, body: string | Uint8Array, status = 200): void {
  reply.writeHead(status, {
    'Content-Type': type, 'Content-Length': Buffer.byteLength(body), 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store',
  }).end(body);
}

/**
 * What FFmpeg reads in media files, for whatever the window can't decode: the address of a file with a question behind it.
 * `?facts` answers what it holds; `?frame=…` one picture. Pictures with the same `run` come out of one stream, which
 * `?end=…` closes.
 */
export class DecodedMedia {
  /** Least recently used first. */
  private readonly runs = new Map<string, { decoder: FrameDecoder; key: string }>();

  constructor(private readonly files: MediaFiles) {}

  readonly serveDecoded: Route = async (_, url, reply) => {
    const file = url.search ? this.files.fileAt(url) : undefined;
    if (file === undefined) return false;
    const question = url.searchParams;
    try {
      if (question.has('facts')) answer(reply, 'application/json', JSON.stringify(await knownMedia.info(file)));
      else if (question.has('frame')) answer(reply, 'application/octet-stream', await this.pictureOf(file, question));
      else if (question.has('end')) {
        this.end(question.get('end')!);
        answer(reply, 'text/plain', '');
      } else return false;
    } catch (error) {
      answer(reply, 'text/plain; charset=utf-8', error instanceof Error ? error.message : String(error), 422);
    }
    return true;
  };

  private async pictureOf(file: string, question: URLSearchParams): Promise<Buffer> {
    const request = {
      frame: wholeIn(question, 'frame', 0, 1e9),
      width: wholeIn(question, 'width', 1, LONGEST_SIDE),
      height: wholeIn(question, 'height', 1, LONGEST_SIDE),
      frameRate: rateIn(question),
      pixels: question.has('alpha') ? 'rgba' : 'yuv420p',
      holdsLast: true,
      source: await knownMedia.picture(file),
    } as const;
    const name = question.get('run') ?? '';
    const { decoder, key: before } = this.runs.get(name) ?? { decoder: new FrameDecoder(), key: '' };
    const key = decoder.key(request);
    // A run shows one size at a time.
    if (before !== key) decoder.closeAll();
    this.runs.delete(name);
    this.runs.set(name, { decoder, key });
    const [oldest] = this.runs.keys();
    if (this.runs.size > MOST_RUNS) this.end(oldest!);
    return decoder.decode(request);
  }

  private end(run: string): void {
    this.runs.get(run)?.decoder.closeAll();
    this.runs.delete(run);
  }
}
