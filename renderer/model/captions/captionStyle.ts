import type { CaptionStyle } from '../../../src/core/model/captions';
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
