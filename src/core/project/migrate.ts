/*
 * Brings a stored project up to what the program expects: the record is checked first, then gaps
 * are filled from sequences down to clips, and the tree of bins is made free of loops. Both
 * entrances lead through `migrateInPlace`, which changes the record it is given and returns that
 * same object; `migrateProject` puts a deep copy in front of it. Values that are there mostly
 * stay, as most gaps are filled with `??=`.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { defaultClipSpeed } from '../model/clip';
import { deepCopy } from '../model/copy';
import type { Project } from '../model/project';
import { defaultProjectSettings } from '../model/project';
import type { Sequence, Track } from '../model/sequence';
import { rational } from '../time/rational';
import { completeGraphic } from './completeGraphic';
import { refuseDamaged } from './damage';
import { ProjectFileError } from './projectFileError';

/** A copy of a stored project with everything that files of older versions lack. */
export function migrateProject(stored: Project, fileVersion: number): Project {
  return migrateInPlace(deepCopy(stored), fileVersion);
}

/** As {@link migrateProject}, for a record that nobody else holds. */
export function migrateInPlace(project: Project, fileVersion: number): Project {
  // Stands first because the steps below go through sequences, items and tracks without testing
  // that they are there.
  refuseDamaged(project);
  const override: unknown = project.settings?.rendererOverride;
  // A missing key is fine, but a key that is there with null is refused like any unknown renderer.
  if (project.settings && 'rendererOverride' in project.settings && override !== 'gpu' && override !== 'software') {
    throw new ProjectFileError(t('Invalid project renderer override: expected GPU or Software Only.'));
  }
  if (fileVersion < 1) project.version = 1;
  // Stored settings win, even a stored null. Only the top level is completed; a nested object is
  // taken whole.
  project.settings = { ...defaultProjectSettings(), ...project.settings };
  for (const sequence of Object.values(project.sequences)) completeSequence(sequence);
  for (const { media, frameRate } of Object.values(project.items)) {
    if (!media?.video) continue;
    media.video.frameRate ??= frameRate ?? rational(25);
    media.video.pixelAspect ??= rational(1);
  }
  untangleBins(project);
  project.graphics = Object.fromEntries(Object.entries(project.graphics ?? {}).map(([id, graphic]) => [id, completeGraphic(graphic)]));
  project.textStyles ??= {};
  project.captionStyles ??= {};
  project.transcripts ??= {};
  project.effectPresets ??= {};
  project.dirty = false;
  return project;
}

/** A bin that lies in itself, on whatever way, would have no end. Each item stays where it is found first. */
function untangleBins({ items, rootBinId }: Project): void {
  // A Set hands out entries added during its own loop, so this walks the tree level by level from
  // the root. If the root holds A, and A holds the root and B, A keeps only B.
  const found = new Set([rootBinId]);
  for (const binId of found) {
    const bin = items[binId];
    if (!bin?.children) continue;
    // `add` returns the Set, so this is true just once for an id, which also drops one listed
    // twice in the same bin.
    const isNew = (id: string) => !found.has(id) && Boolean(found.add(id));
    const children = bin.children.filter(isNew);
    if (children.length < bin.children.length) bin.children = children;
    for (const id of children) if (items[id]) items[id].parentId = binId;
  }
  // Items that the walk missed keep a parent that it reached; others are left without one.
  for (const [id, item] of Object.entries(items)) if (!found.has(id) && !found.has(item.parentId ?? '')) item.parentId = null;
}

function completeSequence(sequence: Sequence): void {
  for (const track of [...sequence.videoTracks, ...sequence.audioTracks]) completeTrack(track);
  sequence.captionTracks ??= [];
  sequence.submixes ??= [];
  sequence.markers ??= [];
}

function completeTrack(track: Track): void {
  // Sorts in place; clips with equal starts keep their stored order.
  track.clips.sort((a, b) => a.start - b.start);
  track.transitions ??= [];
  for (const clip of track.clips) {
    clip.effects ??= [];
    clip.speed ??= defaultClipSpeed();
  }
}
