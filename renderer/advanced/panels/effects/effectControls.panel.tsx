/*
 * Chooses between the selected transition and the focused clip, and shows the settings of that
 * one. For a clip it also takes effects dropped on it and handles the Delete key. Presses and
 * focus are noted on their way down to the controls, so Delete knows which effect was used last.
 * Effects are told apart by the data-effect attribute, which serves both that and the scrolling to
 * a new effect.
 */
import { useEffect, useRef } from 'react';
import type { DragEvent, RefObject, SyntheticEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { applyEffect } from '../../../model/attributes/applyEffect';
import { clipEffects } from '../../../model/attributes/clipEffects';
import { effectDefinition } from '../../../model/effects/effects';
import { findTransition } from '../../../model/timeline/lookup';
import { around, Button, EmptyState, useStore } from '../../../ui';
import { Lockable, OneOfSeveral, useLocked } from '../../controls';
import { editSequence } from '../../core/commands/editSequence';
import { focusedClip } from '../../core/commands/subjects';
import type { DraggedEffect } from '../../core/dragData';
import { dragDataOf } from '../../core/dragData';
import { useDelete } from '../../core/keys/useDelete';
import type { PanelViews } from '../../core/registry/panels';
import type { AppState } from '../../core/store/appState';
import { activeOf } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { useApp } from '../../core/store/useApp';
import { analysis, stopAnalysis } from '../../media/tracking/analysis';
import { trackTitle } from '../../media/tracking/trackTitle';
import './effects.css';
import { removeEffect } from './effectEdits';
import { EffectSection } from './EffectSection';
import { TransitionControls } from './TransitionControls';

function shownTransition({ project, selection }: AppState) {
  const sequence = activeOf(project);
  // With several transitions selected the first one is shown.
  const [id] = selection.transitionIds;
  return sequence && id !== undefined ? findTransition(sequence, id) : undefined;
}

/** Frames from the clip's start to the playhead. */
function ClipTime({ clip: { start, duration } }: { clip: Clip }) {
  // The end is exclusive: for a clip at 100 that is 50 long, 100 gives 0 and 149 gives 49, but 150
  // is outside. Outside, the result stays undefined while the playhead moves.
  const time = useApp(({ playhead }) => (playhead >= start && playhead < start + duration ? playhead - start : undefined));
  if (time === undefined) return <output data-tip={t('The playhead is outside this clip: the picture doesn’t show what you change here.')}>{t('outside')}</output>;
  return <output className="fx-time" data-tip={t('Frames from the clip’s start to the playhead')}>{`+${time}`}</output>;
}

function FollowButton({ clipId }: { clipId: string }) {
  const running = useStore(analysis, (state) => state.running?.subject);
  const isLocked = useLocked(clipId);
  // Comes before the check for a lock, so a run for this title can still be stopped if its track
  // was locked meanwhile.
  if (running === clipId) return <Button once size="sm" onClick={stopAnalysis}>{t('Stop')}</Button>;
  return (
    <Button
      once size="sm" disabled={isLocked || running !== undefined} tip={t('Make this title follow what it sits on in the video below, from the playhead')}
      onClick={() => void trackTitle(clipId)}
    >
      {t('Follow picture')}
    </Button>
  );
}

/** The effect in whose section something happened; none, though in a section, for one of its masks. */
function effectUnder(event: SyntheticEvent): string | undefined {
  const section = around(event, '.fx-mask, [data-effect]');
  // Three results matter to Delete: undefined outside the sections, an id in an effect, and an
  // empty text in a mask, which has no data-effect. The last matches no effect, so Delete within a
  // mask doesn't remove the effect around it.
  return section ? section.dataset.effect ?? '' : undefined;
}

/** Scrolls to an effect that the clip in sight has got: it comes last, and may change nothing yet. */
function useShowAdded(panel: RefObject<HTMLElement | null>, clipId: string, effects: readonly EffectInstance[]): void {
  const known = useRef({ clipId, effects });
  // Has no dependency list, so it runs after each drawing and compares with the one before.
  useEffect(() => {
    const before = known.current;
    // Replaced before the comparison and whatever its result, so an effect counts as new once.
    known.current = { clipId, effects };
    // Compared by id, because an edited effect may be a new object. If several were added, the
    // last one is scrolled to.
    const added = effects.findLast(({ id }) => !before.effects.some((effect) => effect.id === id));
    // Another clip's effects are all unknown too; without the check of the clip, selecting one
    // would scroll to its last effect.
    if (added && before.clipId === clipId) panel.current?.querySelector(`[data-effect="${added.id}"]`)?.scrollIntoView({ block: 'nearest' });
  });
}

function ClipControls({ clip }: { clip: Clip }) {
  const { fixed, added } = clipEffects(clip);
  const panel = useRef<HTMLDivElement>(null);
  useShowAdded(panel, clip.id, added);
  // A ref, because noting the last use needs no new drawing. The clip's id is kept with it, so
  // that the note doesn't carry over to the next clip.
  const used = useRef<{ clipId: string; effect?: string }>(undefined);
  const follow = (event: SyntheticEvent) => { used.current = { clipId: clip.id, effect: effectUnder(event) }; };
  // The effect that was used last, also once that has gone.
  useDelete(['effect-controls'], () => {
    const last = used.current?.clipId === clip.id ? used.current.effect : undefined;
    // Nothing in a section was used on this clip, so false leaves the key to others.
    if (last === undefined) return false;
    // Added effects are matched by their own id, fixed ones below by `effectId`. If the effect has
    // already been removed neither matches, and the handler still returns true without removing
    // more.
    const effect = added.find(({ id }) => id === last);
    if (effect) removeEffect(clip.id, effect);
    else if (fixed.some(({ effectId }) => effectId === last)) setStatus(t('{name} belongs to every clip. It can only be reset.', { name: effectDefinition(last).name }));
    return true;
  });
  const isTitle = useApp(({ project }) => project.items[clip.itemId ?? '']?.graphicId !== undefined);
  const droppedEffect = ({ dataTransfer }: DragEvent): DraggedEffect | undefined => {
    const dragged = dragDataOf(dataTransfer);
    // A clip without a kind counts as video. Transitions are refused, as are effects of the other
    // kind, such as a sound effect over a video clip.
    return dragged?.kind === 'effect' && !dragged.value.transition && dragged.value.kind === (clip.kind ?? 'video') ? dragged.value : undefined;
  };
  // Browsers allow a drop only where these events are cancelled, so anything that doesn't fit is
  // left alone and can't be dropped.
  const takeEffect = (event: DragEvent) => { if (droppedEffect(event)) event.preventDefault(); };
  return (
    <div
      ref={panel} className="fx" onPointerDownCapture={follow} onFocusCapture={follow}
      onDragEnter={takeEffect} onDragOver={takeEffect}
      onDrop={(event) => {
        // Checked again, since the drop handler has to read the dragged effect for itself.
        const effect = droppedEffect(event);
        if (!effect) return;
        event.preventDefault();
        editSequence(t('Apply {name}', { name: effectDefinition(effect.id).name }), (context) => applyEffect(context, effect.id, [clip.id]));
      }}
    >
      <header className="fx-head">
        <strong className="mv-cut" dir="auto">{clip.name}</strong>
        <OneOfSeveral clip={clip} />
        <ClipTime clip={clip} />
        {isTitle && <FollowButton clipId={clip.id} />}
      </header>
      <Lockable id={clip.id} className="fx-list">
        {fixed.map(({ effectId, stored }) => <EffectSection key={effectId} clip={clip} effectId={effectId} effect={stored} isFixed />)}
        {added.map((effect) => <EffectSection key={effect.id} clip={clip} effectId={effect.effectId} effect={effect} />)}
        {added.length === 0 && <p className="fx-note">{t('Drag an effect from the Effects panel, or double-click it, to add it here.')}</p>}
      </Lockable>
    </div>
  );
}

/** The effects of one clip, or the selected transition. */
export function EffectControlsPanel() {
  const transition = useApp(shownTransition);
  const clip = useApp(focusedClip);
  // The transition goes first: a selected one is shown even while a clip has the focus.
  if (transition) return <TransitionControls transition={transition} />;
  if (clip) return <ClipControls clip={clip} />;
  return <EmptyState icon="sliders" title={t('No clip selected')} text={t('Select a clip in the Timeline to see its effects.')} />;
}

/**
 * The key is the same name that ClipControls gives to useDelete; the two have to change together.
 */
export default { 'effect-controls': EffectControlsPanel } satisfies PanelViews;
