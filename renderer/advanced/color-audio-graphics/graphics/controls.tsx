import type { ReactNode } from 'react';
import type { ButtonProps, EditorIconName } from '../../../ui';
import { Button, classes, EditorIcon } from '../../../ui';

/** A small button with a drawing. */
export const ToolButton = ({ icon, label, ...button }: Omit<ButtonProps, 'icon'> & { icon: EditorIconName; label: string }) => (
  <Button variant="ghost" size="sm" className="mv-btn--icon" aria-label={label} tip={label} {...button}><EditorIcon name={icon} size={13} /></Button>
);

interface RowProps {
  label: string;
  /** Stands in the column of the stopwatches. */
  leading?: ReactNode;
  /** The name is the control's own, such as a checkbox. */
  isNamed?: boolean;
  /** Its numbers follow a hand on the picture, frame by frame. Such a row has one line. */
  isFollowing?: boolean;
  children: ReactNode;
}

/** A name and its controls, in the columns that the whole panel shares. */
export const Row = ({ label, leading, children, isNamed = true, isFollowing }: RowProps) => (
  <div className={classes('gfx-row', !isNamed && 'is-nameless', isFollowing && 'is-following')}>
    {leading || <i />}
    {isNamed && <span className="mv-row__name">{label}</span>}
    <div className="gfx-row__control">{children}</div>
  </div>
);
