import { useRef } from 'react';
import type { ReactNode } from 'react';
import { Button } from './Button';
import { classes } from './classes';
import { useLeaving } from './fitting';
import type { IconName } from './iconNames';
import { MenuButton } from './MenuButton';
import type { MenuEntries } from './PopupMenu';
import { t } from '../../packages/app-core/i18n/translator';

interface InToolbar {
  /** Never moves into the menu at the toolbar's end. */
  keep?: boolean;
}

export interface Tool extends InToolbar {
  /** Its word, and its name when the toolbar is too narrow for words. */
  label: string;
  icon: IconName;
  /** Without a word also where there is room. */
  wordless?: boolean;
  tip?: string;
  /** Shortcut shown in the menu. */
  keys?: string;
  /** On or off, for a tool that stays pressed. */
  pressed?: boolean;
  disabled?: boolean;
  /** A double-click means it once. */
  once?: boolean;
  run(): void;
  /** Marks the button for others, as in `{ 'data-coach': 'text' }`. */
  marks?: Record<`data-${string}`, string>;
}

/** Any other control; `menu` takes its place in the menu at the toolbar's end, else it just goes. */
export interface ToolbarControl extends InToolbar {
  key: string;
  control: ReactNode;
  menu?: MenuEntries;
}

export interface ToolbarProps {
  /** Name for screen readers. */
  label: string;
  /** From start to end; null is a hairline, "space" takes the room that is left. */
  items: readonly (Tool | ToolbarControl | 'space' | null)[];
  className?: string;
}

/** A row of tools. Too narrow, it first drops their words, then moves the last ones into a menu. */
export function Toolbar({ label, items, className }: ToolbarProps) {
  const row = useRef<HTMLDivElement>(null);
  const gone = useLeaving(row, items.map((item) => (item && typeof item === 'object' && 'label' in item ? item.label : '')).join('\n'));
  const hidden = items.flatMap((item, index) => (gone[index] ? menuFor(item) : []));
  return (
    <div ref={row} className={classes('mv-tools', className)} role="toolbar" aria-label={label}>
      {items.map((item, index) => {
        const place = { className: classes(gone[index] && 'is-gone'), 'data-keep': item && item !== 'space' && item.keep ? '' : undefined };
        // A hairline goes with the tool after it.
        if (item === null) return <hr key={index} className={classes((gone[index] || gone[index + 1]) && 'is-gone')} />;
        if (item === 'space') return <span key={index} className="mv-tools__space" data-flexible="" />;
        if ('control' in item) return <div key={item.key} {...place}>{item.control}</div>;
        return (
          <div key={item.label} {...place}>
            <Button
              variant="ghost" icon={item.icon} pressed={item.pressed} disabled={item.disabled} once={item.once} tip={item.tip ?? item.label}
              aria-label={item.label} onClick={item.run} className={classes('mv-tool', item.wordless && 'mv-btn--icon')} {...item.marks}
            >
              {!item.wordless && <span>{item.label}</span>}
            </Button>
          </div>
        );
      })}
      <MenuButton
        label={t('More')} items={hidden} className={classes('mv-more', !hidden.length && 'is-gone')}
      >
        »
      </MenuButton>
    </div>
  );
}

function menuFor(item: ToolbarProps['items'][number]): MenuEntries {
  if (item === null || item === 'space') return [];
  if ('control' in item) return item.menu ?? [];
  const { label, icon, keys, pressed, disabled, run } = item;
  return [{ label, icon, keys, disabled, run, checked: pressed }];
}
