import { t } from '../../../packages/app-core/i18n/translator';
import { deepCopy } from '../../../src/core/model/copy';
import type { Clip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';

/** Which track is which lane. Video tracks after `text` are text lanes too. */
export const LANES = { video: 0, overlay: 1, text: 2, voice: 0, music: 1, sound: 2 } as const;

/** The sequence that the simple editor edits. */
export function seqOf(project: Project): Sequence {
  const sequence = project.sequences[project.activeSequenceId ?? ''];
  if (!sequence) throw new Error('The project has no active sequence');
  return sequence;
}

export const textTracks = (sequence: Sequence): Track[] => sequence.videoTracks.slice(LANES.text);

/** Adds a text lane above all others, with the settings of the one below it. */
export function newTextLane(sequence: Sequence, name?: string): Track {
  const { videoTracks } = sequence;
  const index = videoTracks.length;
  const track: Track = {
    ...deepCopy(videoTracks.at(-1)!),
    id: newId('track'),
    name: name ?? t('Text {n}', { n: index - LANES.text + 1 }),
    index,
    clips: [],
    transitions: [],
    locked: false,
    hidden: false,
  };
  videoTracks.push(track);
  return track;
}

/** Adds a clip where its start belongs. Clips that come in order cost nothing more with every clip on the lane. */
export function addInOrder(track: Track, clip: Clip): void {
  let at = track.clips.length;
  while (at > 0 && track.clips[at - 1]!.start > clip.start) at--;
  track.clips.splice(at, 0, clip);
}
