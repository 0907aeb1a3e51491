import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { areHeard, areLacking, losesEnds, outlastFiles, outlinesIn, steadiedIn } from '../../model/housekeeping/setItemMedia';

/** What the film has lost since `before` where items were given other files, in sentences for the person who chose these. */
export function lossesByFiles(before: Project, project: Project): string[] {
  const others = Object.values(project.items).filter(({ id, media }) => media !== before.items[id]?.media);
  const silenced = others.filter(({ id, media }) => before.items[id]?.media?.audio.length && media?.audio.length === 0);
  // Graded copies of pictures come with some frames more at both ends.
  const sounds = others.filter(({ media }) => media && !media.video);
  const voiced = others.filter(({ media }) => media && media.audio.length > 0);
  const idsOf = (items: typeof others) => new Set(items.map(({ id }) => id));
  return [
    ...(outlastFiles(project, idsOf(others)) ? [t('The new file is shorter: some clips go on after its end.')] : []),
    ...(losesEnds(before, project, idsOf(sounds)) ? [t('The new file is longer: its end is missing in clips that played all of the old one.')] : []),
    ...(areHeard(project, idsOf(silenced)) ? [t('The new file has no sound: the film is silent where the old one was heard.')] : []),
    ...(areLacking(project, idsOf(voiced)) ? [t('The new file has fewer sound tracks: clips that played the others are muted.')] : []),
    ...(outlinesIn(project) < outlinesIn(before) ? [t('The new file has other pictures: remove its background again.')] : []),
    ...(steadiedIn(project) < steadiedIn(before) ? [t('The new file has other pictures: stabilise its clips again.')] : []),
  ];
}

/**
 * What the film has lost since `before` where another program wrote files anew: a text for each file, with its name, since nobody chose
 * it here.
 */
export function lossesByNames(before: Project, project: Project): string[] {
  // Each file is looked for in the whole film. Most often hundreds of photos were developed anew, and nothing is lost.
  if (lossesByFiles(before, project).length === 0) return [];
  const others = Object.values(project.items).filter(({ id, media }) => media?.fingerprint !== before.items[id]?.media?.fingerprint);
  return [...new Set(others.flatMap(({ id, media }) => {
    const losses = lossesByFiles({ ...before, items: { ...project.items, [id]: before.items[id]! } }, project);
    return losses.length > 0 ? `${media!.fileName}: ${losses.join(' ')}` : [];
  }))];
}
