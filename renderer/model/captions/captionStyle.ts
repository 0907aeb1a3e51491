import type { CaptionStyle, CaptionTrack } from '../../../src/core/model/captions';
import { createCaptionStyle } from '../../../src/core/model/captions';
import type { Project } from '../../../src/core/model/project';

/** The look of new captions: the project's first, made when it has none. Without any, captions aren't drawn. */
export function captionStyleFor(project: Project): CaptionStyle {
  const [first] = Object.values(project.captionStyles);
  if (first) return first;
  const style = createCaptionStyle();
  project.captionStyles[style.id] = style;
  return style;
}

/** How the captions of a track look that have no style of their own; nothing in a project without styles. */
export const trackStyle = ({ captionStyles }: Project, { styleId = '' }: Pick<CaptionTrack, 'styleId'>): CaptionStyle | undefined =>
  captionStyles[styleId] ?? Object.values(captionStyles)[0];
