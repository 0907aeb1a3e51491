import { askWorker } from '../../audio/mix/portCalls';

/** A part of the file at an address, from `start` up to `end`. `state`: the "ETag" of the file that is meant, if only that one will do. */
export interface BytesQuestion {
  url: string;
  start: number;
  end: number;
  state?: string;
}

export async function requestFile(url: string, init: RequestInit): Promise<Response> {
  const response = await fetch(url, init);
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`.trim());
  return response;
}

/**
 * Exactly the bytes asked for: the browser opens six connections to the program, and an answer that isn't read to its
 * end keeps one of them busy.
 */
export async function fetchBytes({ url, start, end, state }: BytesQuestion): Promise<Uint8Array> {
  const response = await requestFile(url, { headers: { Range: `bytes=${start}-${end - 1}`, ...state && { 'If-Match': state } } });
  const bytes = new Uint8Array(await response.arrayBuffer());
  return response.status === 206 ? bytes : bytes.subarray(start, end);
}

/** Films have megabytes a second. On its own thread, the page would miss pictures while it takes them in. */
const askForBytes = askWorker<BytesQuestion, Uint8Array>(() => new Worker(new URL('./bytes.worker.ts', import.meta.url), { type: 'module' }));

/** Exactly the bytes asked for, wherever this is called: a page lets a worker fetch them, workers do it by themselves. */
export async function readBytes(question: BytesQuestion): Promise<Uint8Array> {
  if (typeof document === 'undefined') return fetchBytes(question);
  const [bytes] = await askForBytes({ ...question, url: new URL(question.url, location.href).href });
  return bytes!;
}
