import { useId, useRef } from 'react';
import type { KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { arrowTarget } from './choices';
import { classes } from './classes';
import { useLeaving } from './fitting';
import { MenuButton } from './MenuButton';
import { takeSecondPress } from './takeSecondPress';
import { t } from '../../packages/app-core/i18n/translator';

export interface Tab {
  id: string;
  label: string;
}

export interface TabsProps {
  /** Name of the row for screen readers. */
  label: string;
  tabs: readonly Tab[];
  current: string;
  onSelect(id: string): void;
  /** Gives each tab a close mark, which the Delete key presses too. */
  onClose?(id: string): void;
  onMenu?(id: string, event: MouseEvent): void;
  /** A double press on the tab that is shown. */
  onOpen?(): void;
  /** A tab opens when something that is dragged rests on it, so that it can be dropped there. */
  opensForDrags?: boolean;
  /** Controls at the row's end. */
  children?: ReactNode;
}

/** Milliseconds after which a drag counts as resting. */
const REST_MS = 400;

/** The tabs of a panel. Those that don't fit are in a menu at the end; the one that is shown always stays. */
export function Tabs({ label, tabs, current, onSelect, onClose, onMenu, onOpen, opensForDrags, children }: TabsProps) {
  const id = useId();
  const row = useRef<HTMLDivElement>(null);
  const gone = useLeaving(row, [current, ...tabs.map((tab) => tab.label)].join('\n'));
  const options = tabs.map((tab) => ({ value: tab.id }));
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const endRest = () => clearTimeout(resting.current);

  const key = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Delete' && onClose) {
      flushSync(() => onClose(current));
      // The next Delete is meant for a tab, too, and not for the film.
      row.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
    } else {
      const next = tabs[arrowTarget(event, options, current)];
      if (!next) return;
      // A tab that was in the menu comes into sight before it can have the focus.
      flushSync(() => onSelect(next.id));
      document.getElementById(`${id}-${next.id}`)?.focus();
    }
    event.preventDefault();
  };

  return (
    <div className="mv-tabs">
      {/* The close marks stand between the tabs on the screen, but don't belong to their list. */}
      <span role="tablist" aria-label={label} aria-owns={tabs.map((tab) => `${id}-${tab.id}`).join(' ')} />
      <div ref={row} className="mv-tabs__row">
        {tabs.map((tab, index) => (
          <span
            key={tab.id} className={classes('mv-tab', tab.id === current && 'is-current', gone[index] && tab.id !== current && 'is-gone')}
            data-keep={tab.id === current ? '' : undefined} onContextMenu={(event) => onMenu?.(tab.id, event)}
          >
            <button
              id={`${id}-${tab.id}`} type="button" role="tab" className="mv-cut" aria-selected={tab.id === current}
              tabIndex={tab.id === current ? 0 : -1} onPointerDown={() => onSelect(tab.id)} onClick={() => onSelect(tab.id)} onDoubleClick={onOpen} onKeyDown={key}
              onDragEnter={() => { if (opensForDrags) resting.current = setTimeout(() => onSelect(tab.id), REST_MS); }} onDragLeave={endRest} onDrop={endRest}
            >
              {tab.label}
            </button>
            {onClose && (
              <button
                type="button" tabIndex={-1} aria-label={t('Close {item}', { item: tab.label })}
                onClick={({ nativeEvent }) => {
                  takeSecondPress(nativeEvent);
                  onClose(tab.id);
                }}
              >
                ×
              </button>
            )}
          </span>
        ))}
        <MenuButton
          label={t('More')} className={classes('mv-more', !gone.includes(true) && 'is-gone')}
          items={tabs.map((tab, index) => gone[index] === true && { label: tab.label, run: () => onSelect(tab.id) })}
        >
          »
        </MenuButton>
      </div>
      {children}
    </div>
  );
}
