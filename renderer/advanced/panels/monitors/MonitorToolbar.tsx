import { t } from '../../../../packages/app-core/i18n/translator';
import type { ToolbarProps } from '../../../ui';
import { SelectField, Toolbar } from '../../../ui';
import { PLAYBACK_RESOLUTIONS } from '../../core/menus/contextMenus';
import type { MonitorSettings } from '../../core/state/monitors';
import { set } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';

const change = (settings: Partial<MonitorSettings>) => set(({ monitor }) => ({ monitor: { ...monitor, ...settings } }));

export const playbackResolutionLabels = PLAYBACK_RESOLUTIONS.map((value) => ({ value, label: value === '1' ? t('Full') : value }));

interface Choice<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  choose(value: Value): void;
  width: number;
}

/** A list in the toolbar. In a narrow monitor its options stand in the menu at the toolbar's end. */
function choice<Value extends string>({ label, options, value, choose, width }: Choice<Value>): ToolbarProps['items'][number] {
  return {
    key: label,
    control: (
      <div style={{ width }}>
        <SelectField label={label} hideLabel size="sm" data-tip={label} options={options} value={value} onChange={({ target }) => choose(target.value as Value)} />
      </div>
    ),
    menu: [{ label, items: options.map((option) => ({ label: option.label, checked: option.value === value, run: () => choose(option.value) })) }],
  };
}

/** What the monitor shows, and how. */
export function MonitorToolbar({ kind }: { kind: MonitorKind }) {
  const name = useSequence()?.name;
  const monitor = useApp((state) => state.monitor);
  const plays = useApp(({ playback }) => playback.playing && (playback.target ?? 'program') === targetOf(kind));
  const resolution = plays ? 'playbackResolution' : 'pausedResolution';
  return (
    <Toolbar
      className="monitor-tools" label={t('Monitor')} items={[
        { key: 'name', control: <b className="mv-cut" dir="auto">{name}</b>, keep: true },
        'space',
        choice({
          label: t('Playback Resolution'), options: playbackResolutionLabels, value: monitor[resolution], choose: (value) => change({ [resolution]: value }), width: 62,
        }),
      ]}
    />
  );
}
