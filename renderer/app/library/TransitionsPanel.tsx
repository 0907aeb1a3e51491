import { useMemo } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import {
  cuts, isFromAdvanced, nearestCut, repeatTransition, setTransition, transitionAtCut, transitionIdOf, TRANSITIONS,
} from '../../model/simple/transitions';
import { clipsAtCut } from '../../model/timeline/transitions';
import { Button, PanelHeader } from '../../ui';
import { commitAtCuts } from '../editing/addToTimeline';
import { setDragData } from '../editing/dragData';
import { showTransition } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { shotOf } from './shots';
import { useShot } from './shotPicture';
import { TileList } from './TileList';
import { TransitionTile } from './TransitionTile';

/** The cut that a transition is put on: the selected one, else the one nearest to the playhead. */
function chosenCut({ project, cut, playhead }: SimpleState): number | undefined {
  if (!project) return undefined;
  const sequence = seqOf(project);
  return cut !== null && cuts(sequence).includes(cut) ? cut : nearestCut(sequence, playhead);
}

function add(id: string): void {
  const cut = chosenCut(simpleStore.get());
  if (cut === undefined) {
    simpleStore.toast('info', t('Add at least two clips to the timeline, then pick the cut between them.'));
    return;
  }
  if (!commitAtCuts(t('Add transition'), (project) => setTransition(project, cut, id, 1) !== null)) return;
  simpleStore.set({ cut, selection: [] });
  showTransition(cut);
}

function applyToAll(): void {
  const cut = chosenCut(simpleStore.get());
  commitAtCuts(t('Apply to all cuts'), (project) => {
    const transition = cut === undefined ? null : transitionAtCut(seqOf(project), cut);
    return transition !== null && repeatTransition(project, transition);
  });
}

/** The joints between clips, shown on the pictures at the cut that gets one. */
export function TransitionsPanel() {
  const project = useStore((state) => state.project);
  const cut = useStore(chosenCut);
  const isFilmPlaying = useStore((state) => state.playing);
  const { transition, before, after } = useMemo(() => {
    if (!project || cut === undefined) return { transition: null };
    const sequence = seqOf(project);
    const { outgoing, incoming } = clipsAtCut(mainTrack(sequence), cut);
    return {
      transition: transitionAtCut(sequence, cut), before: shotOf(project, outgoing, -0.5), after: shotOf(project, incoming, 0.5),
    };
  }, [project, cut]);
  const from = useShot(before);
  const to = useShot(after);
  const current = transition && !isFromAdvanced(transition) && transitionIdOf(transition);
  return (
    <>
      <PanelHeader title={t('Transitions')}>
        <Button size="sm" variant="ghost" disabled={!transition} onClick={applyToAll}>{t('Apply to all cuts')}</Button>
      </PanelHeader>
      <p className="mv-hint">
        {cut === undefined
          ? t('Transitions go between two clips. Add at least two clips first.')
          : t('Click to put a transition on the selected cut, or drag one onto any cut.')}
      </p>
      <TileList
        label={t('Transitions')} items={TRANSITIONS} keyOf={({ id }) => id} isSelected={({ id }) => id === current}
        onPress={({ id }) => add(id)} onDrag={({ id }, event) => setDragData(event, 'transition', id)}
      >
        {(each, { at }) => <TransitionTile transition={each} from={from} to={to} playing={at && !isFilmPlaying} />}
      </TileList>
    </>
  );
}
