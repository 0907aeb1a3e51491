import type { Clip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import { textDoc, textLayerOf } from './simpleGraphic';
import { TEXT_STYLES } from './textPresets';

/** Of the frame's height. */
const LOWER_THIRD = 2 / 3;

const CAPTIONS = new Set(TEXT_STYLES.flatMap(({ group, name }) => (group === 'caption' ? name : [])));

/** What a title is for: to say what is heard, as a heading, or, in the lower third of the picture, to name who or what is seen there. */
export type TitleUse = 'caption' | 'heading' | 'name';

export function titleUse(project: Project, clip: Clip): TitleUse | undefined {
  const graphic = textDoc(project, clip);
  const text = graphic && textLayerOf(graphic);
  if (!text) return undefined;
  if (CAPTIONS.has(graphic.name)) return 'caption';
  return text.position[1] < LOWER_THIRD ? 'heading' : 'name';
}
