import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { Button } from '../../ui';
import { removeSilences } from './removeSilences';
import { runOnClip, useToolRun } from './toolRuns';
import { ToolStatus } from './ToolStatus';

/** For clips of the main lane. */
export function RemoveSilencesButton({ clip }: { clip: Clip }) {
  const name = `silences ${clip.id}`;
  const run = useToolRun(name);
  if (run) return <ToolStatus name={name} run={run} text={t('Listening for pauses… {pct}%', { pct: run.pct })} />;
  return (
    <Button
      icon="scissors"
      onClick={() => void runOnClip(clip.id, name, ({ report, isStopped }) => removeSilences(clip.id, report, isStopped))}
    >
      {t('Remove silences')}
    </Button>
  );
}
