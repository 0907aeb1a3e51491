import { useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { Group, SliderRow, ToggleRow } from '../../ui';
import { areLocked } from '../editing/commands';
import { showClip } from '../editing/showInPlayer';
import { isStabilised, removeStabilising, stabiliseClip } from './stabiliseClip';
import { runOnClip, useToolRun } from './toolRuns';
import { ToolStatus } from './ToolStatus';

const USUAL_STRENGTH = 50;

/** For clips of the main lane, and those that were steadied there. */
export function StabiliseBox({ clip }: { clip: Clip }) {
  const name = `stabilise ${clip.id}`;
  const run = useToolRun(name);
  const [strength, setStrength] = useState(USUAL_STRENGTH);
  const stabilise = (wanted: number) => {
    if (areLocked([clip.id])) return;
    showClip(clip.id);
    void runOnClip(clip.id, name, ({ report, isStopped }) => stabiliseClip(clip.id, wanted, report, isStopped));
  };
  const undo = () => {
    showClip(clip.id);
    removeStabilising(clip.id);
  };
  return (
    <Group title={t('Steady')}>
      <ToggleRow
        label={t('Stabilise shaky video')} checked={isStabilised(clip)} disabled={run !== undefined}
        onChange={(on) => (on ? stabilise(strength) : undo())}
      />
      {run && <ToolStatus name={name} run={run} text={t('Analysing the movement… {pct}%', { pct: run.pct })} />}
      {!run && isStabilised(clip) && (
        <SliderRow
          label={t('Strength')} min={10} max={100} reset={USUAL_STRENGTH}
          value={strength} format={(value) => t('{pct}%', { pct: Math.round(value) })}
          onCommit={(value) => { setStrength(value); stabilise(value); }}
        />
      )}
    </Group>
  );
}
