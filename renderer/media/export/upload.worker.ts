import type { PlanarPicture } from '../../../src/core/export/planes';
import { UPLOAD_PATH } from '../../../src/core/host/renderRequest';
import type { MixedFrame } from './mixPlanes';
import { mixedPlanes, planeBytes } from './mixPlanes';

/** A picture whose titles travel only once while they stand. */
export interface SentFrame extends Omit<MixedFrame, 'titles'> {
  /** Without a picture: one of the frame before, by its number. */
  titles: readonly { id: number; picture?: PlanarPicture; opacity: number }[];
}

export interface Upload {
  name: string;
  content: Uint8Array<ArrayBuffer> | SentFrame;
}

/** Of a message. Larger ones would take memory of their own each time, which costs more than all else. */
const PIECE = 256 << 10;

let connection: Promise<WebSocket> | undefined;

/** The socket. One that was lost is replaced: whoever waits for the rest of its bytes is told by its end. */
const connected = (): Promise<WebSocket> => connection ??= new Promise((open, fail) => {
  const socket = new WebSocket(`${location.origin.replace('http', 'ws')}${UPLOAD_PATH}`);
  socket.onopen = () => open(socket);
  socket.onclose = () => {
    connection = undefined;
    fail(new Error('The main process can\'t be reached.'));
  };
});

/** What the pictures of a frame are copied to, one frame after the other. */
const memory: Uint8Array<ArrayBuffer>[] = [];
let titles = new Map<number, PlanarPicture>();

async function bytesOf(sent: SentFrame): Promise<Uint8Array<ArrayBuffer>> {
  const { frame, incoming } = sent;
  titles = new Map(sent.titles.map(({ id, picture = titles.get(id)! }) => [id, picture]));
  let used = 0;
  const bytesFor = (size: number) => {
    const at = used++;
    if (memory[at]?.length !== size) memory[at] = new Uint8Array(size);
    return memory[at]!;
  };
  try {
    const laid = sent.titles.map(({ id, opacity }) => ({ picture: titles.get(id)!, opacity }));
    const { data } = await mixedPlanes({ frame, incoming, titles: laid }, bytesFor);
    return data.subarray(0, planeBytes(frame));
  } finally {
    frame.close();
    incoming?.frame.close();
  }
}

async function send({ name, content }: Upload): Promise<void> {
  // A picture that can't be read comes without bytes, by which its reader sees that it is missing.
  const bytes = content instanceof Uint8Array ? content : await bytesOf(content).catch(() => new Uint8Array(0));
  const socket = await connected();
  // Their number tells where they end: an empty message behind them might not be sent before the next one.
  socket.send(`${bytes.length} ${name}`);
  for (let start = 0; start < bytes.length; start += PIECE) socket.send(bytes.subarray(start, start + PIECE));
}

let last = Promise.resolve();
self.onmessage = ({ data }: MessageEvent<Upload>) => { last = last.then(() => send(data)).catch((error: unknown) => console.error(error)); };
