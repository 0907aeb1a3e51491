import path from 'node:path';
import type { StartedHelper } from '../../../packages/app-core/helper/startHelper';
import { startUserHelper } from '../../../packages/app-core/helper/startHelper';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { fieldsOf, textOf } from './checks';
import { notesFolder } from './leftovers';

/** What the window may ask of the helper. Recording has requests of its own. */
const HELPER: ReadonlySet<string> = new Set([
  'bg.ready', 'bg.start', 'bg.status', 'bg.cancel', 'bg.close',
  'media.probe', 'media.thumbnail', 'media.engine', 'media.capabilities',
  'media.job.start', 'media.job.status', 'media.job.cancel', 'media.job.close',
  'cap.ready', 'cap.start', 'cap.status', 'cap.cancel', 'cap.close',
]);

/** The program beside the built main process, unless a development copy names another. */
export const helperProgram = () => process.env.MOVRI_HELPER_EXE || path.join(import.meta.dirname, '../helper/movri-helper.js');

/** The one helper program of this run, started when it is first needed. */
export class Helper {
  private started: Promise<StartedHelper> | null = null;
  /** Settles when the helper before has ended. */
  private ended: Promise<void> = Promise.resolve();

  constructor(private readonly context: Pick<MainContext, 'activity' | 'folders'>) {}

  /** The running helper. Whoever asks while it starts shares that start; after a failure or its end, the next call starts anew. */
  private helper(): Promise<StartedHelper> {
    return this.started ??= this.start();
  }

  private async start(): Promise<StartedHelper> {
    try {
      await this.ended;
      const { logs, userData } = this.context.folders;
      const helper = await startUserHelper(helperProgram(), process.env, [
        '--log', path.join(logs, 'helper.log'), '--notes', notesFolder(userData),
      ]);
      helper.client.once('close', () => {
        this.started = null;
        this.ended = helper.stop();
      });
      return helper;
    } catch (error) {
      this.started = null;
      throw error;
    }
  }

  /** Calls a method of the helper as work of the person, which an update must not interrupt. */
  call(method: string, params: Record<string, unknown> = {}): Promise<unknown> {
    return this.context.activity.run('user', method, params, async () => (await this.helper()).client.call(method, params));
  }

  async stop(): Promise<void> {
    const helper = await this.started?.catch(() => null);
    await helper?.stop();
    await this.ended;
  }

  readonly handlers: RequestHandlers = {
    helper: (payload) => {
      const { method, params } = fieldsOf(payload);
      if (!HELPER.has(textOf(method))) throw new Error('not allowed');
      return this.call(textOf(method), fieldsOf(params));
    },
  };
}
