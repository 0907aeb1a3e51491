import type { Sequence } from '../../../../src/core/model/sequence';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import { fileNamePart } from '../../../../src/core/project/safeFileName';
import type { Film } from '../../../audio/soundMixer';
import type { WavRun } from '../../../media/export/exportWav';
import { exportWav } from '../../../media/export/exportWav';
import { writeWhole } from '../shared/files';

/** The sound of one track, in a file of its own. */
export interface StemTarget {
  trackId: string;
  name: string;
  outputPath: string;
  /** Place of the track. */
  index: number;
}

/** One file for each audio track. Tracks of one name are told apart by their numbers. */
export function planStemTargets({ name: film, audioTracks }: Sequence, folder: string): StemTarget[] {
  const names = audioTracks.map(({ name }) => fileNamePart(name));
  // Some systems take large and small letters for the same.
  const isShared = (name: string) => names.filter((other) => other.toLowerCase() === name.toLowerCase()).length > 1;
  return audioTracks.map(({ id: trackId, name }, index) => {
    const own = names[index]!;
    return { trackId, name, index, outputPath: `${folder}/${fileNamePart(stripExtension(film))}-${own}${isShared(own) ? `-${index + 1}` : ''}.wav` };
  });
}

/** The sequence as one track is heard by itself, with all its settings. */
export const trackAlone = (sequence: Sequence, trackId: string): Sequence => ({
  ...sequence,
  audioTracks: sequence.audioTracks.map((track) => ({ ...track, solo: false, ...track.id !== trackId && { muted: true } })),
});

export interface StemRun extends Pick<WavRun, 'frames' | 'isCancelled'> {
  /** Called with the track at work and the share of all that is done. */
  onProgress(target: StemTarget, share: number): void;
}

/** Writes the whole sound of each audio track as 24-bit WAV. Answers how many files: none where nothing sounds. */
export async function exportStems({ project, sequence }: Film, folder: string, { frames, isCancelled, onProgress }: StemRun): Promise<number> {
  if (sequence.audioTracks.every(({ clips }) => clips.length === 0)) return 0;
  const targets = planStemTargets(sequence, folder);
  for (const target of targets) {
    const film = { project, sequence: trackAlone(sequence, target.trackId) };
    const report = (share: number) => onProgress(target, (target.index + share) / targets.length);
    report(0);
    await writeWhole(target.outputPath, (sink) => exportWav(film, { bits: 24 }, { frames, sink, isCancelled, onProgress: report }), false);
  }
  return targets.length;
}
