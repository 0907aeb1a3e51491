import { t } from '../../../../packages/app-core/i18n/translator';
import { formatById } from '../../../../src/core/export/exportFormats';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { MediaInfo } from '../../../../src/core/model/media';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { relinkMediaPath } from '../../../model/housekeeping/offlineItems';
import { underWay } from '../../../model/saving/underWay';
import type { WorkPlace } from '../../core/commands/laterWork';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import { projectCheckpoint } from '../../core/store/edits';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { linkFile } from '../../../media/reading/replacedFiles';
import { copySettings, knownFolder, makeProxies } from './makeProxies';
import { readMediaFile } from '../../../media/reading/readMediaFile';

const USUAL = 'prores-proxy';
/** Failures that are told by name. */
export const MOST_NAMED = 4;

/** Writes a film anew, in the format of a preset. Sounds and photos are copied. Answers the new file. */
function writeInto(folder: string, { path, fileName, video, still }: MediaInfo, presetId: string | null): Promise<string> {
  if (presetId === null || !video || still) return host.media.copyFile(path, `${folder}/${fileName}`, { beside: true });
  const settings = copySettings(presetId, USUAL, video);
  return host.media.transcode(path, `${folder}/${stripExtension(fileName)}${formatById(settings.format ?? '').extension}`, settings, undefined, { beside: true });
}

/** Brings the file of an item into the project's own folder. The item plays it from there. Answers why not, if that failed. */
async function takeFile(place: WorkPlace, itemId: string, folder: string, presetId: string | null): Promise<string | undefined> {
  const { name = '', media } = getState().project.items[itemId] ?? {};
  if (!media || media.path === `${folder}/${media.fileName}`) return undefined;
  setStatus(t('Copying {name} into the project’s folder…', { name }), true);
  try {
    const path = await writeInto(folder, media, presetId);
    const file = presetId === null ? undefined : await readMediaFile(path);
    place.adjust((project) => {
      // Another file may stand there by now.
      if (project.items[itemId]?.media?.path !== media.path) return;
      if (file) linkFile(project, itemId, file);
      else relinkMediaPath(project, itemId, path, baseName(path));
    });
    return undefined;
  } catch (error) {
    return `${name}: ${hostErrorMessage(error)}`;
  }
}

/**
 * Brings the files of items into the project's own folder, one after the other, and tells which stay where they are: whoever empties the
 * card next has to know which are on it alone.
 */
const takeIn = (itemIds: readonly string[], destination: string, presetId: string | null): Promise<void> => workOn('ingest', (place) => underWay('copy', async () => {
  const folder = knownFolder(destination);
  const failures: string[] = [];
  for (const [before, itemId] of itemIds.entries()) {
    const failure = await takeFile(place, itemId, folder, presetId);
    if (!place.isOpen()) {
      toast('warning', t(
        '{n, plural, one {# file stays where it is: its project was closed before it was copied.} other {# files stay where they are: their project was closed before they were copied.}}',
        { n: itemIds.length - before },
      ));
      break;
    }
    if (failure !== undefined) failures.push(failure);
  }
  if (failures.length > 0) {
    toast('error', t(
      '{n, plural, one {# file stays where it is: it could not be copied.} other {# files stay where they are: they could not be copied.}}', { n: failures.length },
    ), failures.slice(0, MOST_NAMED).join('\n'));
  }
  if (place.isOpen()) setStatus(t('Ingest finished'));
}));

/** What the project and the person want to happen to files that came in. */
export async function ingest(itemIds: readonly string[]): Promise<void> {
  const { project: { settings: { ingest: { enabled, mode, primaryDestination, transcodePreset, proxyPreset } } }, prefs } = getState();
  const { session } = projectCheckpoint();
  const wantsProxies = enabled && (mode === 'proxy' || mode === 'copy-and-proxy');
  if (enabled && mode !== 'proxy') await takeIn(itemIds, primaryDestination, mode === 'transcode' ? transcodePreset : null);
  if (projectCheckpoint().session !== session) return;
  if (wantsProxies || prefs.media.automaticallyGenerateProxies) await makeProxies(itemIds, wantsProxies ? proxyPreset : prefs.media.proxyPreset);
}
