import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import type { Film } from '../../../audio/soundMixer';
import { clipFrameSource } from '../../../model/frameGraph/frameSource';
import { overwriteEdit } from '../../../model/editing/sourceEdit';
import { itemRate } from '../../../model/editing/sourceMarks';
import { activeOf } from '../../core/store/edits';

/** A sequence that holds the item alone, at its own rate and size. A subclip lies where its file has it, as marks count. */
function makeFilm(project: Project, item: ProjectItem): Film {
  const around = activeOf(project)?.settings ?? defaultSequenceSettings();
  const sequence = createSequence(item.name, { ...around, timebase: itemRate(project, item), pixelAspect: { num: 1, den: 1 } }, 1, 1);
  overwriteEdit({ project, sequence }, { itemId: item.id, takeVideo: true, takeAudio: true }, { at: item.subclipIn ?? 0 });
  const clip = sequence.videoTracks[0]!.clips[0];
  const { width, height } = (clip && clipFrameSource(project, sequence, clip, clip.start)) ?? {};
  if (width && height) Object.assign(sequence.settings, { frameWidth: width, frameHeight: height });
  return { project, sequence };
}

let last: { project: Project; item: ProjectItem; film: Film } | undefined;

/** What the source monitor shows of an item: a film of one clip. It stays the same until the item or what it plays changes. */
export function sourceFilm(project: Project, item: ProjectItem): Film {
  if (last?.project !== project || last.item !== item) {
    const isSame = last?.item === item && last.project.sequences[item.sequenceId ?? ''] === project.sequences[item.sequenceId ?? ''];
    last = { project, item, film: isSame ? { project, sequence: last!.film.sequence } : makeFilm(project, item) };
  }
  return last.film;
}
