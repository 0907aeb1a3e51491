import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { Group, ToggleRow } from '../../ui';
import { areLocked } from '../editing/commands';
import { showClip } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import { hasRemovedBackground, keepBackground, removeBackground } from './removeBackground';
import { runTool, useToolRun } from './toolRuns';
import { ToolStatus } from './ToolStatus';

function start(name: string, clipId: string): void {
  void runTool(name, async ({ report, isStopped }) => {
    if (!await removeBackground(clipId, report, isStopped)) return;
    const isOnTop = !mainTrack(seqOf(simpleStore.get().project!)).clips.some(({ id }) => id === clipId);
    simpleStore.toast('info', isOnTop
      ? t('The background is removed.')
      : t('The background is removed. Put the clip on top of another one to see what is behind.'));
  }, (reason) => t('The background could not be removed: {reason}', { reason }));
}

/** For clips of the main lane and of the overlay lane. */
export function RemoveBackgroundBox({ clip }: { clip: Clip }) {
  const name = `background ${clip.id}`;
  const run = useToolRun(name);
  const hint = t('Keeps the person or object in front and leaves out the rest. It runs on this PC.');
  return (
    <Group title={t('Background')}>
      <ToggleRow
        label={t('Remove the background')} checked={hasRemovedBackground(clip)} disabled={run !== undefined}
        onChange={(on) => {
          showClip(clip.id);
          if (on && !areLocked([clip.id])) start(name, clip.id);
          if (!on) keepBackground(clip.id);
        }}
      />
      {run
        ? <ToolStatus name={name} run={run} text={t('Finding the subject… {pct}%', { pct: run.pct })} />
        : <p className="mv-hint">{hint}</p>}
    </Group>
  );
}
