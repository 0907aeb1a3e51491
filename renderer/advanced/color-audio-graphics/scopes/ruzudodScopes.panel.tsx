import { memo, useState } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { ToolbarControl } from '../../../ui';
import { Checkbox, SliderRow, Toolbar } from '../../../ui';
import { toolbarChoice } from '../../controls';
import type { PanelViews } from '../../core/registry/panels';
import type { ScopeOptions } from '../../core/state/color';
import { set } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import type { LumaStats } from './lumaStats';
import { BIT_DEPTHS, COLOR_SPACES, SCOPE_PRESETS } from './presets';
import { ScopeCanvas } from './ScopeCanvas';
import './scopes.css';

const change = (options: Partial<ScopeOptions>) => set(({ scopes }) => ({ scopes: { ...scopes, options: { ...scopes.options, ...options } } }));

type Flag = 'clampSignal' | 'percentageScale' | 'setup75Ire';

const flag = (options: ScopeOptions, name: Flag, label: string): ToolbarControl => {
  const toggle = () => change({ [name]: !options[name] });
  return { key: name, control: <Checkbox label={label} checked={options[name]} onChange={toggle} />, menu: [{ label, checked: options[name], run: toggle }] };
};

interface Amount {
  name: 'brightness' | 'zoom';
  label: string;
  spoken: string;
  min: number;
  max: number;
  step: number;
  reset: number;
  /** What the menu offers in a narrow panel. */
  offered: readonly number[];
}

const AMOUNTS: readonly Amount[] = [
  { name: 'brightness', label: t('Bright'), spoken: t('Brightness'), min: 0, max: 100, step: 1, reset: 50, offered: [0, 25, 50, 75, 100] },
  { name: 'zoom', label: t('Zoom'), spoken: t('Zoom'), min: 0.5, max: 3, step: 0.1, reset: 1, offered: [0.5, 1, 1.5, 2, 3] },
];

const amount = (options: ScopeOptions, { name, label, spoken, offered, ...range }: Amount): ToolbarControl => ({
  key: name,
  control: (
    <div className="scope-amount">
      <span>{label}</span>
      <SliderRow
        hideLabel label={spoken} {...range} value={options[name]} field={{ precision: 1, width: 36 }}
        onPreview={(value) => { if (value !== null) change({ [name]: value }); }} onCommit={(value) => change({ [name]: value })}
      />
    </div>
  ),
  menu: [{ label, items: offered.map((value) => ({ label: String(value), checked: value === options[name], run: () => change({ [name]: value }) })) }],
});

const ScopeToolbar = memo(() => {
  const { preset, options } = useApp((state) => state.scopes);
  return (
    <Toolbar
      className="scope-tools" label={t('Ruzudod Scopes')} items={[
        { ...toolbarChoice({ label: t('Scope'), options: SCOPE_PRESETS, value: preset, width: 168, choose: (value) => set(({ scopes }) => ({ scopes: { ...scopes, preset: value } })) }), keep: true },
        toolbarChoice({ label: t('Colorspace'), options: COLOR_SPACES, value: options.colorspace, width: 92, choose: (colorspace) => change({ colorspace }) }),
        toolbarChoice({ label: t('Bit depth'), options: BIT_DEPTHS, value: options.bitDepth, width: 68, choose: (bitDepth) => change({ bitDepth }) }),
        flag(options, 'clampSignal', t('Clamp')),
        flag(options, 'percentageScale', t('%')),
        flag(options, 'setup75Ire', t('7.5 IRE')),
        ...AMOUNTS.map((each) => amount(options, each)),
      ]}
    />
  );
});

const percent = (share: number) => ({ value: fixed(share * 100, 1) });

function Figures({ stats: { minLuma, maxLuma, avgLuma, clippedHigh } }: { stats: LumaStats }) {
  return (
    <>
      <span>{t('min {value}%', percent(minLuma))}</span>
      <span>{t('max {value}%', percent(maxLuma))}</span>
      <span>{t('avg {value}%', percent(avgLuma))}</span>
      {clippedHigh > 0.001 && <span className="is-clipped">{t('clipping {value}%', { value: Math.round(clippedHigh * 100) })}</span>}
    </>
  );
}

/** Measures what the program monitor shows. */
function RuzudodScopesPanel() {
  const [stats, setStats] = useState<LumaStats | null>(null);
  return (
    <div className="scopes" onContextMenu={(event) => openContextMenu('ruzudod-scopes', event, {})}>
      <ScopeToolbar />
      <ScopeCanvas onStats={setStats} />
      <footer>{stats && <Figures stats={stats} />}</footer>
    </div>
  );
}

export default { 'ruzudod-scopes': RuzudodScopesPanel } satisfies PanelViews;
