import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';

const numbers = new WeakMap<object, number>();
let last = 0;

/** A number for a record. Edits replace what they change, so the same number means the same content. */
function numberOf(record: object): number {
  const known = numbers.get(record);
  if (known) return known;
  numbers.set(record, ++last);
  return last;
}

/** The sequence that a clip plays. */
export const nestedSequenceOf = (project: Project, clip: Clip): string | undefined =>
  clip.nestedSequenceId ?? project.items[clip.itemId ?? '']?.sequenceId;

const nestedIds = new WeakMap<readonly Clip[], string[]>();

function nestedIn(project: Project, clips: readonly Clip[]): string[] {
  const known = nestedIds.get(clips);
  if (known) return known;
  const ids = clips.flatMap((clip) => nestedSequenceOf(project, clip) ?? []);
  nestedIds.set(clips, ids);
  return ids;
}

/**
 * Changes whenever something that can be heard of a sequence changes, also inside the sequences it plays. Compares
 * records by identity, as edits leave what they don't touch.
 */
export function soundRevision(project: Project, sequence: Sequence, around: readonly Sequence[] = []): string {
  if (around.includes(sequence)) return '';
  const { audioTracks, submixes, master, settings } = sequence;
  const own = [project.items, audioTracks, submixes, master, settings].map(numberOf);
  const nested = new Set(audioTracks.flatMap((track) => nestedIn(project, track.clips)));
  const inner = [...nested].flatMap((id) => project.sequences[id] ?? []);
  return [own.join('.'), ...inner.map((other) => soundRevision(project, other, [...around, sequence]))].join('/');
}
