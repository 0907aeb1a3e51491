import type { Project, ProjectItem } from '../../../src/core/model/project';
import { frames } from '../../model/simple/clips';
import { setClipFit } from '../../model/simple/fit';
import { filmLength, mainTrack, seqOf } from '../../model/simple/lanes';
import { setLook } from '../../model/simple/look';
import { beatMontage, slideshow } from '../../model/simple/montage';
import { normalise } from '../../model/simple/normalise';
import { addTitle } from '../../model/simple/titles/simpleText';
import { cuts, setTransition } from '../../model/simple/transitions';
import type { ProjectTemplate } from './templates';

/** For how long a template's titles stay. */
const TITLE_SECONDS = 3;
/** A montage has the template's transition at every fourth cut, this many seconds long; the others are straight. */
const SHARE_OF_CUTS = 4;
const SHORT_TRANSITION = 0.4;

/** Builds the project's film anew from its media, in a template's manner. `beats` are seconds of the music. */
export function applyTemplate(
  project: Project, template: ProjectTemplate, media: readonly ProjectItem[], music?: ProjectItem, beats: readonly number[] = [],
): void {
  const { transition, photoSeconds, kenBurns, look, blurBars, intro, outro } = template;
  const sequence = seqOf(project);
  if (template.beat && music && beats.length) {
    beatMontage(project, music, media, beats);
    const joined = cuts(sequence).filter((_, index) => index % SHARE_OF_CUTS === SHARE_OF_CUTS - 1);
    for (const cut of joined) setTransition(project, cut, transition, SHORT_TRANSITION);
  } else {
    slideshow(project, media, { secondsEach: photoSeconds, music, transition, kenBurns });
  }
  for (const clip of mainTrack(sequence).clips) {
    setLook(clip, look);
    if (blurBars) setClipFit(clip, 'blur');
  }
  const [length, shown] = [filmLength(sequence), frames(sequence, TITLE_SECONDS)];
  addTitle(project, intro.style, 0, Math.min(length, shown), intro.text);
  if (outro && length > 2 * shown) addTitle(project, outro.style, length - shown, shown, outro.text);
  project.movri = { ...project.movri, template: template.id };
  normalise(project);
}
