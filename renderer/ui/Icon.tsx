import { classes } from './classes';
import type { EditorIconName, IconName } from './iconNames';
import { EDITOR_ICONS, ICONS } from './icons';

interface Drawing {
  markup: string;
  /** Side of the square that the markup is drawn in. */
  grid: number;
  /** Shown width and height in pixels. */
  size: number;
  /** Makes the icon an image of that name; without it screen readers skip the icon. */
  label?: string;
  tip?: string;
  className: string;
}

function draw({ markup, grid, size, label, tip, className }: Drawing) {
  const spoken = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true };
  return (
    <svg
      className={className} width={size} height={size} viewBox={`0 0 ${grid} ${grid}`} focusable="false"
      data-tip={tip} {...spoken}
      // The markup is our own file, never text from outside.
      dangerouslySetInnerHTML={{ __html: markup }}
    />
  );
}

export interface IconProps {
  name: IconName;
  size?: number;
  label?: string;
  className?: string;
}

export function Icon({ name, size = 18, label, className }: IconProps) {
  return draw({ markup: ICONS[name], grid: 24, size, label, className: classes('mv-icon', className) });
}

export interface EditorIconProps {
  name: EditorIconName;
  size?: number;
  /** Accessible name and tooltip. */
  title?: string;
  className?: string;
}

/** An icon of the advanced editor. A name that is not in the set draws an empty icon. */
export function EditorIcon({ name, size = 14, title, className }: EditorIconProps) {
  const markup = EDITOR_ICONS[name] ?? '';
  return draw({
    markup, grid: 16, size, label: title, tip: title, className: classes('mv-icon mv-icon--editor', className),
  });
}
