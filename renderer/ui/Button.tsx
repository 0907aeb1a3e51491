import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';
import type { IconName } from './iconNames';
import { isFirstPress } from './isFirstPress';
import { Spinner } from './Spinner';

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger' | 'link';
  size?: 'sm' | 'md' | 'lg';
  icon?: IconName;
  /** Work that the button started goes on: it can't be pressed, and a spinner takes the icon's place. */
  busy?: boolean;
  /** On or off, for a button that stays pressed. */
  pressed?: boolean;
  /** A double-click means it once: for what adds something, and for two buttons that take turns in one place, such as Start and Stop. */
  once?: boolean;
  /** Tooltip. */
  tip?: string;
}

export function Button({
  variant = 'secondary', size = 'md', icon, busy, pressed, once, tip, disabled, type = 'button', className, onClick, children, ...rest
}: ButtonProps) {
  const look = classes(
    'mv-btn', `mv-btn--${variant}`, size !== 'md' && `mv-btn--${size}`, busy && 'is-busy', className,
  );
  return (
    <button
      type={type} className={look} disabled={disabled || busy} aria-busy={busy || undefined} aria-pressed={pressed}
      data-tip={tip} onClick={once ? (event) => { if (isFirstPress(event)) onClick?.(event); } : onClick} {...rest}
    >
      {busy ? <Spinner size={16} /> : icon && <Icon name={icon} />}
      {children}
    </button>
  );
}

export interface IconButtonProps extends Omit<ButtonProps, 'children' | 'icon'> {
  icon: IconName;
  /** Accessible name, and the tooltip unless `tip` gives another. */
  label: string;
  iconSize?: number;
}

/** A square button that shows an icon alone. */
export function IconButton({
  icon, label, iconSize = 18, tip = label, variant = 'ghost', busy, className, ...rest
}: IconButtonProps) {
  return (
    <Button
      variant={variant} busy={busy} aria-label={label} tip={tip} className={classes('mv-btn--icon', className)} {...rest}
    >
      {!busy && <Icon name={icon} size={iconSize} />}
    </Button>
  );
}
