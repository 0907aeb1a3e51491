import { effectById } from '../../src/core/catalogue/effectRegistry';
import { createClip } from '../../src/core/model/clip';
import { createEffectInstance } from '../../src/core/model/effects';
import type { Project } from '../../src/core/model/project';
import { createProject } from '../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../src/core/model/sequence';

const effects = (...ids: string[]) => ids.flatMap((id) => effectById(id) ?? []).map((effect) => createEffectInstance(effect));

/** An hour of film: 2,000 graded pictures and their sounds on 50 tracks. */
export function longFilm(): Project {
  const project = createProject('Long film');
  const sequence = createSequence('Film', defaultSequenceSettings(), 25, 25);
  const duration = 45;
  for (let i = 0; i < 2000; i++) {
    const clip = { start: i * duration, duration, inPoint: 100, name: `Clip ${i}`, itemId: 'item_take', linkId: `link_${i}` };
    sequence.videoTracks[i % 25]!.clips.push(createClip({ ...clip, kind: 'video', effects: effects('ruzudod', 'motion') }));
    sequence.audioTracks[i % 25]!.clips.push(createClip({ ...clip, kind: 'audio', effects: effects('volume') }));
  }
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  return project;
}
