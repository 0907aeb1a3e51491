import { Checkbox } from '../../../ui';
import type { FormRows } from '../../controls';
import { Form } from '../../controls';

interface EffectSectionProps<Effect> {
  label: string;
  effect: Effect | undefined;
  /** The values that switching it on or off gives it, from those that it had. */
  first(before?: Effect): Omit<Effect, 'enabled'>;
  rows: FormRows<Effect>;
  onChange(effect: Effect): void;
}

/** An effect to switch on, with its settings while it is. */
export function EffectSection<Effect extends { enabled: boolean }>({ label, effect, first, rows, onChange }: EffectSectionProps<Effect>) {
  return (
    <section className="export-effect">
      <Checkbox label={label} checked={effect?.enabled ?? false} onChange={(enabled) => onChange({ ...first(effect), enabled } as Effect)} />
      {effect?.enabled && <Form rows={rows} values={effect} onChange={onChange} />}
    </section>
  );
}
