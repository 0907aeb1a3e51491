/*
 * Lists the commands by group and lets their keys be captured or cleared. The layout belongs to
 * the caller: each change produces a new layout through rebindCommand or unbindCommand and goes up
 * through onChange, and the new keys appear once it comes back down as a prop. The only state held
 * here is which command is waiting for a chord.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, classes } from '../../../ui';
import { KeyCapture } from '../../controls';
import { normalizeKeys } from '../../core/keys/chords';
import type { KeyboardLayout, ShortcutConflict } from '../../core/keys/keyboardLayout';
import { APPLICATION, rebindCommand, unbindCommand } from '../../core/keys/keyboardLayout';
import type { ShortcutGroup, ShortcutRow } from './shortcutGroups';
import { formatKeys } from './shortcutGroups';

interface CommandListProps {
  groups: readonly ShortcutGroup[];
  layout: KeyboardLayout;
  conflicts: readonly ShortcutConflict[];
  /** In which new chords are bound. */
  scope: string;
  /**
   * Receives the whole new layout, not the difference.
   */
  onChange(layout: KeyboardLayout): void;
}

/** Every command with its keys, and the way to others. */
export function CommandList({ groups, layout, conflicts, scope, onChange }: CommandListProps) {
  // The id of the command whose keys are being captured, or null. As there is one value for the
  // whole list, starting on another command ends the first capture.
  const [captured, setCaptured] = useState<string | null>(null);
  // Chords in conflict within the chosen scope or the application as a whole. A conflict in the
  // timeline is therefore marked while the timeline is chosen, but not while the project is.
  const shared = new Set(conflicts.filter((conflict) => conflict.scope === scope || conflict.scope === APPLICATION).map(({ keys }) => keys));

  const drawKeys = ({ command: { id, label }, keys }: ShortcutRow) => {
    if (captured === id) {
      // Binds in the chosen scope, then closes the capture so that the row shows its chords again.
      const bind = (chord: string) => {
        onChange(rebindCommand(layout, id, chord, scope));
        setCaptured(null);
      };
      return <KeyCapture label={label} onCapture={bind} onCancel={() => setCaptured(null)} />;
    }
    // A chord is normalized before it is looked up among the shared ones, but drawn from its own
    // spelling.
    return (
      <>
        {keys.length === 0 && <span className="mv-hint">—</span>}
        {keys.map((chord, index) => (
          <kbd key={index} className={classes('mv-kbd', shared.has(normalizeKeys(chord)) && 'is-shared')}>{formatKeys(chord)}</kbd>
        ))}
        <Button size="sm" variant="ghost" aria-label={t('Edit {item}', { item: label })} onClick={() => setCaptured(id)}>{t('Edit{shortcut}', { shortcut: null })}</Button>
        <Button
          size="sm" variant="ghost" aria-label={t('Clear {item}', { item: label })} disabled={keys.length === 0}
          onClick={() => onChange(unbindCommand(layout, id))}
        >
          {t('Clear')}
        </Button>
      </>
    );
  };

  // The first menu of a command is left out of its row: menus A and B show as "B ›" before the
  // label.
  return groups.map(({ group, rows }) => (
    <div key={group} role="group" aria-label={group}>
      <h3 className="mv-label">{group}</h3>
      <ul>
        {rows.map((row) => (
          <li key={row.command.id}>
            <span data-tip={row.command.description ?? row.command.id}>
              {row.command.menu.slice(1).map((menu) => <small key={menu}>{menu} › </small>)}{row.command.label}
            </span>
            <div>{drawKeys(row)}</div>
          </li>
        ))}
      </ul>
    </div>
  ));
}
