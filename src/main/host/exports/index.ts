import { rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Pieces } from '../../../../packages/app-core/pages/uploads';
import { knownMedia } from '../../../../packages/app-core/media/knownMedia';
import { formatById } from '../../../core/export/exportFormats';
import type { ExportJob, ExportJobRequest } from '../../../core/export/exportJob';
import { isPreview } from '../../../core/export/exportJob';
import type { MainContext } from '../../context';
import type { RequestHandlers } from '../../requests';
import { fieldsOf, isAbsolutePath, textOf } from '../../services/checks';
import { addExport } from '../../services/exportList';
import type { HostService } from '../hostRequests';
import { checkRequest } from './checkRequest';
import { RenderQueue } from './renderQueue';
import type { RenderRequest } from './renderRequests';
import { isWhole, RenderRequests } from './renderRequests';
import type { ExportHooks } from './exportHooks';
import { spawnFfmpeg } from './spawnFfmpeg';

/**
 * Milliseconds that the window may take for one piece of a film: on a busy computer a picture takes minutes, and the first
 * piece of sound waits until every clip around it is read.
 */
const PATIENCE = 600_000;

/**
 * Names a film to the list of exports that the home screen shows, and answers its size. Pictures in a row are no one file, and have no
 * place there, nor have previews: nobody asked for their files.
 */
async function listFilm(folders: MainContext['folders'], job: ExportJob): Promise<number | undefined> {
  const { label, settings } = job;
  const { outputPath, width, height } = settings;
  const { label: format, kind } = formatById(settings.format);
  if (kind === 'image-sequence' || isPreview(job)) return undefined;
  const { size } = await stat(outputPath);
  await addExport(folders, { path: outputPath, name: label, bytes: size, preset: kind === 'audio' ? format : `${format}, ${width} × ${height}` });
  return size;
}

/** Exports of the advanced editor: the window draws, FFmpeg makes the film. */
export class Exports {
  private readonly requests: RenderRequests;
  private readonly queue: RenderQueue;
  /** Of files on their way to FFmpeg. What an earlier run left in it goes. */
  private readonly folder: string;
  private readonly cleared: Promise<void>;

  constructor({ folders, editor, uploads }: Pick<MainContext, 'folders' | 'editor' | 'uploads'>) {
    this.folder = path.join(folders.userData, 'Scratch/Exports');
    this.cleared = rm(this.folder, { recursive: true, force: true }).catch(() => undefined);
    this.requests = new RenderRequests((request) => editor.send('progress:sx-request', request), uploads);
    this.queue = new RenderQueue((job, signal) => this.hooksFor(job, signal), spawnFfmpeg, (jobs) => editor.send('progress:sx-exports', jobs),
      (job) => listFilm(folders, job).catch((error: unknown) => {
        console.error('An export could not be listed:', error);
        return undefined;
      }));
    editor.onPageLeft(() => this.queue.interrupt(t('The window was interrupted before the film was finished. Export it again.')));
  }

  get isIdle(): boolean {
    return !this.queue.isBusy;
  }

  readonly services: Record<string, HostService> = {
    'exports.expect': (file) => {
      // Whoever needs it is told why it can't be read.
      if (isAbsolutePath(file)) knownMedia.picture(file).catch(() => undefined);
    },
    'exports.start': async (given) => {
      const request = given as ExportJobRequest;
      await checkRequest(request);
      await this.cleared;
      const { id, sequenceId, settings, startFrame, endFrame, renderWidth: width, renderHeight: height, pixels, timebase } = request;
      const { path: file, frame } = fieldsOf(request.begins);
      const begins = isAbsolutePath(file) && isWhole(frame) ? { path: file, frame } : undefined;
      const tones = request.tones?.map(({ from, to }) => ({ from: Number(from), to: Number(to) }));
      const label = path.basename(settings.outputPath);
      this.queue.add({ id, label, sequenceId, settings, startFrame, endFrame, status: 'queued', progress: 0, queuedAt: Date.now() }, { width, height, pixels, timebase, begins, tones });
    },
    'exports.cancel': (id) => this.queue.cancel(textOf(id)),
    'exports.list': () => this.queue.list(),
    'exports.clearFinished': () => this.queue.clearFinished(),
  };

  /** The window's answers, which are no work of their own. */
  readonly handlers: RequestHandlers = { 'sx:respond': (answer) => this.requests.respond(answer) };

  /** Resolves when nothing unfinished is left. */
  dispose = (): Promise<void> => this.queue.cancelAll();

  private hooksFor({ id: jobId }: ExportJob, signal: AbortSignal): Omit<ExportHooks, 'onProgress'> {
    const ask = (request: RenderRequest) => this.requests.ask({ ...request, jobId }, PATIENCE, signal);
    const pathOf = async (request: RenderRequest) => textOf(await ask(request)) || undefined;
    const bytesOf = (answer: Awaited<ReturnType<typeof ask>>) => (Array.isArray(answer) ? answer as Pieces : undefined);
    return {
      tempDir: path.join(this.folder, jobId),
      renderFrame: async (frame) => {
        const answer = await ask({ kind: 'frame', frame });
        return typeof answer === 'string' ? null : answer;
      },
      renderAudio: async () => bytesOf(await ask({ kind: 'audio' })),
      renderTitles: async (frame) => bytesOf(await ask({ kind: 'titles', frame })),
      writeCaptions: (file) => pathOf({ kind: 'captions', path: file }),
      writeLut: (file) => pathOf({ kind: 'lut', path: file }),
    };
  }
}
