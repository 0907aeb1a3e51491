import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportJob } from '../../../../src/core/export/exportJob';
import { isPreview, isUnfinished } from '../../../../src/core/export/exportJob';
import type { HostRequest } from '../../../../src/core/host/renderRequest';
import { faultIn } from '../../../bridge/faults';
import { hostErrorMessage } from '../../../bridge/host';
import { host } from '../../core/host/hostAdapter';
import { toast } from '../../core/store/notices';
import { set } from '../../core/store/store';
import { writeExportCaptions } from './captionFile';
import type { ExportedRange } from './exportedFilm';
import { ExportedFilm } from './exportedFilm';
import { writeExportLut } from './lookFile';

interface KeptFilm {
  film: ExportedFilm;
  end(job: ExportJob): void;
}

/** Films whose exports wait or run, by job. */
const films = new Map<string, KeptFilm>();

/** Exports that somebody follows, or that were told of. */
const known = new Set<string>();

/** Tells of an export that the page before this one had begun: it went before the film was finished. */
function tellInterrupted(job: ExportJob): void {
  const { id, status, error, label } = job;
  if (status !== 'failed' || isPreview(job) || known.has(id)) return;
  known.add(id);
  toast('error', t('{name} could not be exported.', { name: label }), error);
}

/** Keeps a film for its export, whatever is edited or opened meanwhile. Answers the job as it ended. */
export const keepFilm = (jobId: string, range: ExportedRange): Promise<ExportJob> =>
  new Promise((end) => {
    known.add(jobId);
    films.set(jobId, { film: new ExportedFilm(range), end });
  });

export function dropFilm(jobId: string): void {
  films.get(jobId)?.film.close();
  films.delete(jobId);
}

type Provide<Value> = (requestId: string, value: Value | null, error?: string) => void;

/** Answers requests of one kind, with the reason where the work fails. */
const answering = <Request extends HostRequest, Value>(
  provide: Provide<Value>, work: (film: ExportedFilm, request: Request) => Promise<Value | undefined>,
) => async (request: Request): Promise<void> => {
  const film = films.get(request.jobId)?.film;
  try {
    if (!film) throw new Error(t('the export job is no longer in this project'));
    provide(request.requestId, await work(film, request) ?? null);
  } catch (error) {
    provide(request.requestId, null, hostErrorMessage(error));
  }
};

/** Draws for the exports of the main process from now on. Answers the end of that. */
export function registerExportRequestHandlers(): () => void {
  const { exports } = host;
  const ends = [
    exports.onFrameRequest(answering(exports.provideFrame, (film) => film.nextPicture())),
    exports.onAudioRequest(answering(exports.provideAudio, (film) => film.nextSound())),
    exports.onTitlesRequest(answering(exports.provideTitles, async (film, { frame }) => film.titlesLike(frame))),
    exports.onCaptionsRequest(answering(exports.provideCaptions, ({ range }, { path }) => writeExportCaptions(range, path))),
    exports.onLutRequest(answering(exports.provideLut, ({ range }, { path }) => writeExportLut(range.settings.effects.ruzudodLook, path))),
  ];
  return () => { for (const end of ends) end(); };
}

function follow(exportJobs: ExportJob[]): void {
  set({ exportJobs });
  for (const job of exportJobs) {
    if (isUnfinished(job)) continue;
    tellInterrupted(job);
    films.get(job.id)?.end(job);
    dropFilm(job.id);
  }
}

/** Serves exports and follows them for as long as the page lives, whichever screen is in front. */
export function followExports(): void {
  registerExportRequestHandlers();
  host.exports.onProgress(follow);
  // Those of the page before this one ended while nobody listened.
  void host.exports.list().then(follow).catch(faultIn('exports.list'));
}
