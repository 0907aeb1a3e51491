/*
 * Joins a button to a popup menu: a click measures the button and stores a place, which shows the
 * menu and marks the button as expanded until closing clears it.
 */
import { useRef, useState } from 'react';
import { Button, IconButton } from './Button';
import type { ButtonProps } from './Button';
import { runsLeftwards } from './direction';
import type { IconName } from './iconNames';
import { MENU_WIDTH } from './menuPlace';
import { PopupMenu } from './PopupMenu';
import type { MenuEntries } from './PopupMenu';

export interface MenuButtonProps extends Omit<ButtonProps, 'onClick' | 'icon'> {
  /** Name of the button and of its menu. */
  label: string;
  items: MenuEntries;
  icon?: IconName;
}

/** A button that opens a menu below itself; its icon stands alone unless it has words of its own. */
export function MenuButton({ label, items, icon = 'more', children, variant = 'ghost', ...rest }: MenuButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  // Null while closed. The opener goes along to the menu, which would otherwise close on the press
  // and let the click that follows open it again.
  const [place, setPlace] = useState<{ x: number; y: number; opener: Element } | null>(null);
  const toggle = () => {
    const opener = button.current;
    if (place || !opener) return setPlace(null);
    const { left, right, bottom } = opener.getBoundingClientRect();
    // Right edges meet, or left edges where the direction runs leftwards, for a menu of
    // MENU_WIDTH; a button whose bottom is at 40 puts it at 44.
    setPlace({ x: runsLeftwards(opener) ? left : right - MENU_WIDTH, y: bottom + 4, opener });
  };
  const shared = { ref: button, variant, onClick: toggle, 'aria-haspopup': 'menu', 'aria-expanded': place !== null, ...rest } as const;
  return (
    <>
      {children
        ? <Button {...shared} aria-label={label}>{children}</Button>
        : <IconButton {...shared} icon={icon} label={label} />}
      {place && <PopupMenu {...place} items={items} label={label} onClose={() => setPlace(null)} />}
    </>
  );
}
