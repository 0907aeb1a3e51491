import { t } from '../../../../packages/app-core/i18n/translator';
import { CAPTION_ENDINGS } from '../../../../src/core/export/mediaExtensions';
import { newId } from '../../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { isProjectFile } from '../../../../src/core/project/endings';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { underWay } from '../../../model/saving/underWay';
import { addItemToBin } from '../../../model/timeline/items';
import type { WorkPlace } from '../../core/commands/laterWork';
import { workOn } from '../../core/commands/laterWork';
import { targetBin } from '../../core/project/targetBin';
import type { ProjectEdit } from '../../core/store/edits';
import { activeSequence, mutate } from '../../core/store/edits';
import { setStatus, toast } from '../../core/store/notices';
import { getState, set } from '../../core/store/store';
import { addCaptionTrack } from '../../interchange/captions/captionTrack';
import { openCaptionFile } from '../../interchange/captions/openCaptionFile';
import { binForFolders, foldersOf } from './folderBins';
import { ingest, MOST_NAMED } from './ingest';
import { createPreferredItem } from './preferredItem';
import { FILES_AT_ONCE, readMediaFile } from '../../../media/reading/readMediaFile';

const holdsCaptions = (path: string): boolean => CAPTION_ENDINGS.some((ending) => path.toLowerCase().endsWith(`.${ending}`));

/** Answers the bin for an item; where there is none yet, the project gets it. */
type Filing = (project: Project) => string;

/** Puts what was read of a file into the project, as a step of its own. Answers its item, if the project has a place for it. */
type Adding = (place: WorkPlace, binIn: Filing) => ProjectItem | undefined;

function addItem(
  step: WorkPlace['mutate'], label: string, binIn: Filing, make: (...film: Parameters<ProjectEdit>) => ProjectItem,
): ProjectItem | undefined {
  let id = '';
  getState().history.endMerging();
  const isAdded = step(label, (project, sequence) => {
    const item = make(project, sequence);
    addItemToBin({ project }, item, binIn(project));
    ({ id } = item);
  });
  return isAdded ? getState().project.items[id] : undefined;
}

/** How a file comes in that holds no media. */
function otherWay(path: string): string | undefined {
  if (isProjectFile(path)) return t('This is a project. Open it, export its sequences as OpenTimelineIO, and import those here.');
  if (/\.(edl|fcpxml)$/i.test(path)) return t('This is a timeline, but of a kind that can only be exported here. Import it as OpenTimelineIO or AAF.');
  if (/\.svg$/i.test(path)) return t('This is a drawing. It goes into a title, by “{command}” in Essential Graphics.', { command: t('+ From File…') });
  if (/\.(ass|ssa|sbv|smi|sub|sup)$/i.test(path)) return t("Captions of this kind can't be read. Save them as SubRip or WebVTT where the file was made.");
  if (/\.(pdf|pptx?|odp|key|docx?|odt)$/i.test(path)) return t('These are pages. Save them as PNG pictures in the program that made them, and import those.');
  const command = /\.otio$/i.test(path) ? t('Import OpenTimelineIO…') : /\.aaf$/i.test(path) ? t('Import AAF…') : undefined;
  return command && t('This is a timeline. It comes in by “{command}” in the File menu.', { command });
}

async function readMedia(path: string): Promise<Adding> {
  const hint = otherWay(path);
  if (hint !== undefined) throw new Error(hint);
  const { media, proxyPath } = await readMediaFile(path);
  return (_, binIn) => addItem(mutate, t('Import'), binIn, (project) => (
    { ...createPreferredItem(project, media, getState().prefs), ...proxyPath && { proxyPath } }
  ));
}

async function readCaptions(path: string): Promise<Adding> {
  const film = activeSequence();
  if (!film) throw new Error(t('Captions belong to a sequence. Open one, then import them again.'));
  const { name, cues } = await openCaptionFile(path, film);
  // Their times are those of the sequence that was active.
  return (place, binIn) => {
    let captionTrackId = '';
    const item = addItem(place.mutate, t('Import Captions'), binIn, (project, sequence) => {
      const track = addCaptionTrack(project, sequence!, { name, cues });
      captionTrackId = track.id;
      return { id: newId('item'), kind: 'captions', name: track.name, parentId: project.rootBinId, captionTrackId, createdAt: Date.now() };
    });
    if (item) set({ captionTrackId });
    return item;
  };
}

/**
 * Brings files into a bin, without one into that which is shown, each as a step of its own. Those that lie in one of the
 * chosen folders come into bins of the folders' names. Answers the new items.
 */
export async function importMedia(
  paths: readonly string[], chosen: readonly string[] = [], binId = targetBin(),
): Promise<ProjectItem[]> {
  const created: ProjectItem[] = [];
  await workOn('importMedia', (place) => underWay('import', async (isWanted) => {
    const failures: string[] = [];
    for (let i = 0; i < paths.length && isWanted(); i += FILES_AT_ONCE) {
      // Those that are still to come: a card with hundreds of shots takes its time.
      setStatus(t('Importing {paths} file(s)…', { paths: paths.length - i }), true);
      const files = paths.slice(i, i + FILES_AT_ONCE);
      const found = await Promise.allSettled(files.map((path) => (holdsCaptions(path) ? readCaptions(path) : readMedia(path))));
      for (const [n, file] of found.entries()) {
        const path = files[n]!;
        if (file.status === 'rejected') failures.push(`${holdsCaptions(path) ? path : baseName(path)}: ${hostErrorMessage(file.reason)}`);
        else if (isWanted()) created.push(...[file.value(place, (project) => binForFolders(project, binId, foldersOf(path, chosen)))].filter((item) => item !== undefined));
      }
    }
    // What belongs to a project that was closed meanwhile is nobody's business any more.
    if (!place.isOpen()) return;
    setStatus(created.length > 0 ? t('Imported {created} item(s)', { created: created.length }) : t('Nothing imported'));
    if (failures.length > 0) {
      toast('error', t('{failures} file(s) could not be imported.', { failures: failures.length }), failures.slice(0, MOST_NAMED).join('\n'));
    } else if (created.length > 0) toast('success', t('Imported {created} item(s).', { created: created.length }));
    void ingest(created.map(({ id }) => id));
  }, place.isOpen));
  return created;
}
