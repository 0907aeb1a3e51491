import type { Clip } from '../../../src/core/model/clip';
import { copyWithIds, deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { mixOf } from '../simple/lanes';
import { addItemToBin, containsSequence } from '../timeline/items';
import { allClips, allTracks } from '../timeline/lookup';
import { forReading } from '../timeline/reading';

/** What tells files apart: cameras count alike, also those whose place nobody knows any more. */
const fileKey = ({ path, fileName, startTimecode, durationSeconds }: MediaInfo) => path || [fileName, startTimecode, durationSeconds];

/** What decides about an item's picture and sound, wherever it is filed and whatever it is called. */
const contentOf = ({
  kind, media, interpret = {}, masterEffects = [], subclipIn, subclipOut, color, width, height, sequenceId, graphicId,
}: ProjectItem): string => JSON.stringify([
  kind, media && fileKey(media), interpret, masterEffects, subclipIn, subclipOut, color, width, height, sequenceId, graphicId,
]);

/** What is seen and heard of a sequence, however its tracks are looked at. */
function playedOf(sequence: Sequence): string {
  const { settings: { timebase, frameWidth, frameHeight }, captionTracks, submixes, master } = sequence;
  const tracks = allTracks(sequence).map((track) => [track.clips, track.transitions, track.hidden, track.automationMode, mixOf(track)]);
  return JSON.stringify([timebase, frameWidth, frameHeight, tracks, captionTracks, submixes, master]);
}

/**
 * Files a record of another project under its own id, or beside the one that has this id here: copies of a project keep all ids. One that
 * was brought before is found again.
 */
function fileBeside<Entry extends { id: string }>(
  records: Record<string, Entry>, entry: Entry, isSame: (own: Entry, other: Entry) => boolean,
): string {
  for (let n = 1; ; n++) {
    const other = n === 1 ? entry : copyWithIds(entry, (id) => `${id}_${n}`);
    const own = records[other.id];
    if (!own) records[other.id] = other;
    if (!own || isSame(forReading(own), other)) return other.id;
  }
}

/** Lets clips of another project show the same here, in a sequence: whatever they need and the project lacks is filed in it. */
export function bringingShown(project: Project, { id: into }: Sequence, from: Project): (clip: Clip) => void {
  const now = forReading(project);
  const items = Object.values(now.items);
  const present = new Map([
    // A shot without a grade of its own gets the one that its file has here, as in the new cut of a scene that is graded already.
    ...items.map((item) => [contentOf({ ...item, masterEffects: [] }), item.id] as const),
    ...items.map((item) => [contentOf(item), item.id] as const),
  ]);
  const brought = new Map<string, string>();
  /** Once each. */
  const bring = <Entry>(records: Record<string, Entry>, id: string, file: (entry: Entry) => string): string => {
    const entry = records[id];
    if (!entry) return id;
    if (!brought.has(id)) brought.set(id, file(entry));
    return brought.get(id)!;
  };

  const bringGraphic = (id: string) => bring(from.graphics, id, (graphic) => (
    fileBeside(project.graphics, deepCopy(graphic), (own, other) => JSON.stringify(own) === JSON.stringify(other))));

  const bringSequence = (id: string) => bring(from.sequences, id, (sequence) => {
    const copy: Sequence = { ...deepCopy(sequence), renderedRanges: [] };
    for (const clip of allClips(copy)) bringFor(clip);
    bringCaptionStyles(project, copy, from);
    return fileBeside(project.sequences, copy, (own, other) => playedOf(own) === playedOf(other) && !containsSequence(now, own.id, into));
  });

  const bringItem = (id: string): string => bring(from.items, id, (item) => {
    const copy = deepCopy(item);
    const { sequenceId, graphicId, sourceItemId, mergedFrom } = item;
    if (sequenceId !== undefined) copy.sequenceId = bringSequence(sequenceId);
    if (graphicId !== undefined) copy.graphicId = bringGraphic(graphicId);
    if (sourceItemId !== undefined) copy.sourceItemId = bringItem(sourceItemId);
    if (mergedFrom) copy.mergedFrom = mergedFrom.map(bringItem);
    const own = present.get(contentOf(copy));
    if (own !== undefined) return own;
    if (id in now.items) copy.id = newId('item');
    addItemToBin({ project }, copy);
    return copy.id;
  });

  function bringFor(clip: Clip): void {
    const { itemId, renderedFrom, nestedSequenceId } = clip;
    if (itemId !== undefined) clip.itemId = bringItem(itemId);
    if (renderedFrom !== undefined) clip.renderedFrom = bringItem(renderedFrom);
    if (nestedSequenceId !== undefined) clip.nestedSequenceId = bringSequence(nestedSequenceId);
  }
  return bringFor;
}

/** Lets captions that came from another project look as they did there. Without any style they aren't drawn. */
export function bringCaptionStyles(project: Project, { captionTracks }: Sequence, from: Project): void {
  const named = captionTracks.flatMap((track) => [track, ...track.cues]).map(({ styleId = '' }) => from.captionStyles[styleId]);
  const first = captionTracks.length > 0 && Object.keys(project.captionStyles).length === 0 ? Object.values(from.captionStyles)[0] : undefined;
  for (const style of [first, ...named]) if (style && !(style.id in project.captionStyles)) project.captionStyles[style.id] = deepCopy(style);
}
