import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { faultIn } from '../../bridge/faults';
import { openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { allClips } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { forgetMattePictures, onMatteArrival } from '../../render/files/mattes';
import { openProjectFiles } from '../../render/files/projectFiles';
import { simpleStore } from '../store/simpleStore';

/** Lets the preview draw again. */
const raiseVersion = () => simpleStore.set({ matteVersion: simpleStore.get().matteVersion + 1 });

/** Opens the background mattes that a film uses. One that can't be read leaves its clip without. */
export async function ensureMattes(project: Project): Promise<void> {
  await openProjectFiles(project, openMediaUrl);
  raiseVersion();
}

const mattesOf = ({ effects }: Clip): string[] => effects.flatMap(({ masks = [] }) => masks.flatMap(({ matte }) => matte?.file ?? []));

/** Mattes stay on the computer that made them, but for those of collected projects. */
async function tellLost(project: Project): Promise<void> {
  const { opening } = simpleStore;
  const clips = allClips(seqOf(project));
  const files = clips.flatMap(mattesOf);
  const lost = files.length > 0 ? await invokeMain<string[]>('media:missing', files) : [];
  const names = new Set(clips.filter((clip) => mattesOf(clip).some((file) => lost.includes(file))).map(({ name }) => name));
  if (names.size === 0 || simpleStore.opening !== opening) return;
  simpleStore.toast('error', t('The background of {names} is back. Remove it again: what told it apart is not on this computer.', {
    names: [...names].join(', '),
  }));
}

// Their pictures are read when they are first drawn, and are there a little later.
onMatteArrival(raiseVersion);
simpleStore.whenOpened((project) => {
  forgetMattePictures();
  void ensureMattes(project);
  void tellLost(project).catch(faultIn('Looking for lost backgrounds'));
});
