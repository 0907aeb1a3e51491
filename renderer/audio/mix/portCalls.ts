/** One end of a connection to another thread: a worker, a worker's own scope or a message port. */
export interface Port {
  postMessage(message: unknown, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent) => void) | null;
  /** Workers only. */
  onerror?: ((event: ErrorEvent) => void) | null;
  terminate?(): void;
}

type Message<Question> =
  | { id: number; question: Question }
  | { id: number; channels: Float32Array[] }
  | { id: number; error: string };

interface Waiting {
  resolve: (channels: Float32Array[]) => void;
  reject: (error: Error) => void;
}

/**
 * Questions across a port, each answered with sound. Both ends ask and answer. Samples are handed over: whoever answers
 * must not keep them.
 */
export class PortCalls<Asked, Answered> {
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private failure?: Error;

  constructor(private readonly port: Port, private readonly answer: (question: Answered) => Promise<Float32Array[]>) {
    port.onmessage = ({ data }: MessageEvent<Message<Answered>>) => {
      if ('question' in data) void this.reply(data.id, data.question);
      else this.settle(data);
    };
  }

  async ask(question: Asked, handedOver: Float32Array[] = []): Promise<Float32Array[]> {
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
      const channels = (await this.answer(question)).map(withOwnMemory);
      this.port.postMessage({ id, channels } satisfies Message<never>, memoryOf(channels));
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      this.port.postMessage({ id, error: message } satisfies Message<never>, []);
    }
  }

  private settle(message: Exclude<Message<never>, { question: never }>): void {
    const waiting = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    if ('error' in message) waiting?.reject(new Error(message.error));
    else waiting?.resolve(message.channels);
  }
}

/** Channels may share their samples. */
const memoryOf = (channels: Float32Array[]): ArrayBuffer[] =>
  [...new Set(channels.map((samples) => samples.buffer as ArrayBuffer))];

/** A part of a longer array would take all of that along. */
function withOwnMemory(samples: Float32Array): Float32Array {
  return samples.byteLength === samples.buffer.byteLength ? samples : samples.slice();
}
