/** One end of a connection to another thread: a worker, a worker's own scope or a message port. */
export interface Port {
  postMessage(message: unknown, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent) => void) | null;
  /** Workers only. */
  onerror?: ((event: ErrorEvent) => void) | null;
  terminate?(): void;
}

/** What travels across a port: samples, or bytes. */
type Numbers = Float32Array | Uint8Array;

type Message<Question, Found = never> =
  | { id: number; question: Question }
  | { id: number; found: Found[] }
  | { id: number; error: string };

interface Waiting<Found> {
  resolve: (found: Found[]) => void;
  reject: (error: Error) => void;
}

/**
 * Questions across a port, each answered with sound, or with bytes. Both ends ask and answer. What is found is handed over: whoever
 * answers must not keep it.
 */
export class PortCalls<Asked, Answered, Found extends Numbers = Float32Array> {
  private readonly waiting = new Map<number, Waiting<Found>>();
  private lastId = 0;
  private failure?: Error;

  constructor(private readonly port: Port, private readonly answer: (question: Answered) => Promise<Found[]>) {
    port.onmessage = ({ data }: MessageEvent<Message<Answered, Found>>) => {
      if ('question' in data) void this.reply(data.id, data.question);
      else this.settle(data);
    };
  }

  async ask(question: Asked, handedOver: Numbers[] = []): Promise<Found[]> {
    if (this.failure) throw this.failure;
    const id = ++this.lastId;
    this.port.postMessage({ id, question } satisfies Message<Asked>, memoryOf(handedOver));
    return new Promise((resolve, reject) => this.waiting.set(id, { resolve, reject }));
  }

  /** The other end is gone: fails what still waits for it, and whatever is asked from now on. */
  fail(error: Error): void {
    this.failure = error;
    for (const { reject } of this.waiting.values()) reject(error);
    this.waiting.clear();
  }

  private async reply(id: number, question: Answered): Promise<void> {
    try {
      const found = (await this.answer(question)).map(withOwnMemory);
      this.port.postMessage({ id, found } satisfies Message<never, Found>, memoryOf(found));
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      this.port.postMessage({ id, error: message } satisfies Message<never>, []);
    }
  }

  private settle(message: Exclude<Message<never, Found>, { question: never }>): void {
    const waiting = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    if ('error' in message) waiting?.reject(new Error(message.error));
    else waiting?.resolve(message.found);
  }
}

/** Channels may share their samples. */
const memoryOf = (numbers: Numbers[]): ArrayBuffer[] => [...new Set(numbers.map(({ buffer }) => buffer as ArrayBuffer))];

/** A part of a longer array would take all of that along. */
function withOwnMemory<Found extends Numbers>(numbers: Found): Found {
  return numbers.byteLength === numbers.buffer.byteLength ? numbers : numbers.slice() as Found;
}

/** Asks a worker, which starts with the first question, and anew after it failed. */
export function askWorker<Question, Found extends Numbers = Float32Array>(start: () => Worker): (question: Question) => Promise<Found[]> {
  let service: PortCalls<Question, never, Found> | undefined;
  const open = () => {
    const worker = start();
    const calls = new PortCalls<Question, never, Found>(worker, () => Promise.reject(new Error('Nothing is answered here.')));
    worker.onerror = ({ message }) => {
      calls.fail(new Error(message || 'The worker stopped.'));
      worker.terminate();
      service = undefined;
    };
    return calls;
  };
  return (question) => (service ??= open()).ask(question);
}
