import { UPLOAD_PATH } from '../../../src/core/host/renderRequest';
import { copyPlanes, planeBytes } from './mixPlanes';

export interface Upload {
  name: string;
  content: Uint8Array<ArrayBuffer> | VideoFrame;
}

/** Of a message. Larger ones would take memory of their own each time, which costs more than all else. */
const PIECE = 256 << 10;

const socket = new WebSocket(`${location.origin.replace('http', 'ws')}${UPLOAD_PATH}`);
const isOpen = new Promise((open) => { socket.onopen = open; });
/** What pictures are copied to, one after the other. */
let planes = new Uint8Array(0);

async function bytesOf(frame: VideoFrame): Promise<Uint8Array<ArrayBuffer>> {
  const size = planeBytes(frame);
  if (planes.length !== size) planes = new Uint8Array(size);
  await copyPlanes(frame, planes).finally(() => frame.close());
  return planes;
}

async function send({ name, content }: Upload): Promise<void> {
  // A picture that can't be read comes without bytes, by which its reader sees that it is missing.
  const bytes = content instanceof VideoFrame ? await bytesOf(content).catch(() => new Uint8Array(0)) : content;
  await isOpen;
  socket.send(name);
  for (let start = 0; start < bytes.length; start += PIECE) socket.send(bytes.subarray(start, start + PIECE));
  socket.send('');
}

let last = Promise.resolve();
self.onmessage = ({ data }: MessageEvent<Upload>) => { last = last.then(() => send(data)); };
