import type { ToolbarControl } from '../../ui';
import { SelectField } from '../../ui';

interface ToolbarChoice<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  choose: (value: Value) => void;
  /** Pixels. */
  width: number;
}

/** A list in a `Toolbar`. Where that is too narrow, its options stand in the menu at the toolbar's end. */
export const toolbarChoice = <Value extends string>({ label, options, value, choose, width }: ToolbarChoice<Value>): ToolbarControl => ({
  key: label,
  control: (
    <div style={{ width }} data-tip={label}>
      <SelectField label={label} hideLabel size="sm" options={options} value={value} onChange={({ target }) => choose(target.value as Value)} />
    </div>
  ),
  menu: [{ label, items: options.map((option) => ({ label: option.label, checked: option.value === value, run: () => choose(option.value) })) }],
});
