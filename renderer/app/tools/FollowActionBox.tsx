import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { isFollowingAction } from '../../model/simple/pan';
import { Button } from '../../ui';
import { areLocked } from '../editing/commands';
import { showClip } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import { followAction } from './followAction';
import type { ToolWatch } from './toolRuns';
import { isClipThere, runOnClip, runTool, useToolRun } from './toolRuns';
import { ToolStatus } from './ToolStatus';

/** The run over all clips of the main lane. */
const ALL = 'follow all';

/** Works through clips one after another and answers how many now follow the action. */
async function followIn(clipIds: readonly string[], { report, isStopped }: ToolWatch): Promise<number> {
  let count = 0;
  for (const [k, id] of clipIds.entries()) {
    if (isStopped()) break;
    const isDone = await followAction(id, (share) => report((k + share) / clipIds.length), () => isStopped() || !isClipThere(id), count > 0);
    if (isDone) count++;
  }
  return count;
}

async function followInOne(clipId: string, watch: ToolWatch): Promise<void> {
  const count = await followIn([clipId], watch);
  if (watch.isStopped()) return;
  simpleStore.toast('info', count
    ? t('The clip now follows the action.')
    : t('Nothing changed: there is nothing to follow in this clip.'));
}

function outcomeOf(n: number, total: number): string {
  if (n === 0) return t('Nothing changed: no video is wider than the frame.');
  return n === total
    ? t('Every clip now follows the action.')
    : t('{n, plural, one {# clip now follows} other {# clips now follow}} the action. The others stay as they are.', { n });
}

async function followInAll(watch: ToolWatch): Promise<void> {
  const { project } = simpleStore.get();
  const clipIds = project ? mainTrack(seqOf(project)).clips.map(({ id }) => id) : [];
  const n = await followIn(clipIds, watch);
  if (watch.isStopped()) return;
  simpleStore.toast('info', outcomeOf(n, clipIds.length));
}

function followAll(): void {
  const { project } = simpleStore.get();
  if (project && !areLocked(mainTrack(seqOf(project)).clips.map(({ id }) => id))) void runTool(ALL, followInAll);
}

/** For clips that {@link canFollowAction}. */
export function FollowActionBox({ clip }: { clip: Clip }) {
  const own = `follow ${clip.id}`;
  const [ownRun, allRun] = [useToolRun(own), useToolRun(ALL)];
  const run = ownRun ?? allRun;
  return (
    <>
      <div className="tool-buttons">
        <Button
          size="sm" disabled={run !== undefined}
          onClick={() => {
            if (areLocked([clip.id])) return;
            showClip(clip.id);
            void runOnClip(clip.id, own, (watch) => followInOne(clip.id, watch));
          }}
        >
          {isFollowingAction(clip) ? t('Follow the action again') : t('Follow the action')}
        </Button>
        <Button size="sm" variant="ghost" tip={t('Follow the action in all clips')} disabled={run !== undefined} onClick={followAll}>
          {t('In all clips')}
        </Button>
      </div>
      {run && (
        <ToolStatus
          name={ownRun ? own : ALL} run={run} text={t('Looking for the action… {pct}%', { pct: run.pct })}
        />
      )}
    </>
  );
}
