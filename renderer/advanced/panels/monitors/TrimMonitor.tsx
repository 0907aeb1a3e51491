/*
 * Shows a cut while it is trimmed, with the outgoing clip's last frame beside the incoming clip's
 * first, and takes the keys and buttons that move it. The state is trimMode in the store:
 * nudgeTrim and updateTrimMode change it, and the pictures, the words and the range are worked out
 * from it. The project stays untouched until apply runs trimCut as one edit; leave drops the trim
 * and returns the focus. TrimMonitor is for this mode, while HeldCut just displays the cut that a
 * drag in the timeline keeps in heldCut.
 */
import { useEffect, useMemo, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { isAtCut, trimCut, trimReach, trimSourceFrames } from '../../../model/reshaping/trimCut';
import { findClip, trackById } from '../../../model/timeline/lookup';
import type { SegmentOption } from '../../../ui';
import { Button, isWalking, SegmentedControl, useKeys, walkTo } from '../../../ui';
import { editSequence } from '../../core/commands/editSequence';
import { nudgeTrim } from '../../core/commands/nudgeTrim';
import type { CutFrame, TrimModeState } from '../../core/state/timeline';
import { activeSequence } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import { exitTrimMode, updateTrimMode } from '../../core/store/windows';
import { goToPanel } from '../../core/workspace/walkToFrame';
import { playAround } from '../../media/transport';
import { ItemPicture } from './ItemPicture';

/**
 * Width and height of the box for each side's picture, in the ratio 16 to 9.
 */
const TRIM_VIEW_WIDTH = 320;
const TRIM_VIEW_HEIGHT = 180;

const KINDS = { normal: t('Regular trim'), ripple: t('Ripple trim'), rolling: t('Rolling trim') };
const SIDES = { both: t('both sides'), in: t('incoming'), out: t('outgoing') };

const SIDE_OPTIONS: SegmentOption<TrimModeState['side']>[] = [
  { value: 'out', label: t('Outgoing') }, { value: 'both', label: t('Both') }, { value: 'in', label: t('Incoming') },
];
const KIND_OPTIONS: SegmentOption<TrimModeState['kind']>[] = [
  { value: 'normal', label: t('Regular') }, { value: 'ripple', label: t('Ripple') }, { value: 'rolling', label: t('Rolling') },
];

/** "Ripple trim, outgoing: +5 frames" */
export const describeTrim = ({ kind, side, delta }: Pick<TrimModeState, 'kind' | 'side' | 'delta'>): string =>
  t('{kind}, {side}: {sign}{n, plural, one {# frame} other {# frames}}', { kind: KINDS[kind], side: SIDES[side], sign: delta > 0 ? '+' : '', n: delta });

/** Leaves the keys to the panel that had them before, for the next cut, unless somebody went to another one meanwhile. */
function leave(): void {
  // Both values are read before exitTrimMode clears the trim, since the panel to go back to is
  // stored in it.
  const { trimMode, focusedPanel } = getState();
  exitTrimMode();
  if (trimMode?.from && focusedPanel === 'program-monitor') goToPanel(trimMode.from);
}

/** One step that is named by how far the edge really goes. */
function apply(): void {
  const { trimMode, project } = getState();
  const sequence = activeSequence();
  // The distance that the edge really moves, which may be shorter than the delta asked for. With
  // no trim or no sequence it is 0, and nothing is edited.
  const delta = trimMode && sequence ? trimSourceFrames(project, sequence, trimMode).moved : 0;
  if (trimMode && delta !== 0) {
    // The real distance replaces the delta in the name: a trim that asked for 8 frames and got 5
    // is called "+5 frames".
    const words = describeTrim({ ...trimMode, delta });
    // The callback gives an object if trimCut moved something and false if not. The status line
    // speaks just when editSequence reports an edit.
    if (editSequence(words, (context) => trimCut(context, trimMode) !== 0 && {})) setStatus(words);
  }
  // The mode ends even if there was nothing to move.
  leave();
}

/** What the keys do while the trim is shown. Shift takes five frames, and with K it plays the cut. */
function takeKey({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  // Combinations with Ctrl, Alt or Meta go on to other listeners.
  if (ctrlKey || altKey || metaKey) return false;
  const step = shiftKey ? 5 : 1;
  // Shift makes the letter a capital, so 'J' has to be read as 'j'.
  switch (key.toLowerCase()) {
    case 'j': case 'arrowleft': nudgeTrim(-step); return true;
    case 'l': case 'arrowright': nudgeTrim(step); return true;
    case 'k':
      // K alone does nothing but is still taken, so that it can't reach another command while the
      // trim is shown.
      if (shiftKey) playAround();
      return true;
    case 'enter': apply(); return true;
    case 'escape': leave(); return true;
    default: return false;
  }
}

/**
 * Without a picture the box stays empty, and without a name a dash is shown, as at a cut with a
 * clip on one side.
 */
function TrimSideView({ label, name, picture }: CutFrame) {
  return (
    <figure>
      <div>{picture && <ItemPicture label={label} {...picture} width={TRIM_VIEW_WIDTH} height={TRIM_VIEW_HEIGHT} />}</div>
      <figcaption><b>{label}</b> <span className="mv-cut" dir="auto">{name || '—'}</span></figcaption>
    </figure>
  );
}

/** What a hand that trims in the timeline makes of a cut, and how far it has moved it. */
export function HeldCut() {
  // The frames and the distance are made by whoever sets heldCut; here they are just drawn. It is
  // hidden from screen readers.
  const cut = useApp((state) => state.heldCut);
  const settings = useSequence()?.settings;
  return cut && settings && (
    <div className="monitor-trim" aria-hidden>
      <div className="monitor-trim__sides">{cut.frames.map((frame) => <TrimSideView key={frame.label} {...frame} />)}</div>
      <output>{cut.moved > 0 && '+'}{formatFramesAs(cut.moved, settings.timebase, settings.displayFormat)}</output>
    </div>
  );
}

/** An edit point, frame by frame: the last frame of the one clip beside the first frame of the other. */
export function TrimMonitor() {
  const trim = useApp((state) => state.trimMode);
  const project = useApp((state) => state.project);
  const hasTips = useApp(({ prefs }) => prefs.trim.showDetailedTooltips);
  const sequence = useSequence();
  // Both are needed: the keys are heard only while there is a trim and a sequence to show it on.
  const isShown = trim !== null && sequence !== null;
  useKeys('panel', takeKey, isShown);
  const area = useRef<HTMLElement>(null);
  // Tab leads to its switches from here.
  useEffect(() => { if (isShown && isWalking() && getState().focusedPanel === 'program-monitor') walkTo(area.current); }, [isShown]);
  // Else it would trim the clips where they end now, which isn't what is shown.
  useEffect(() => { if (trim && sequence && !isAtCut(sequence, trim)) exitTrimMode(); }, [trim, sequence]);
  // Worked out again with every step, since the delta is part of the trim.
  const frames = useMemo(() => (trim && sequence ? trimSourceFrames(project, sequence, trim) : undefined), [project, sequence, trim]);
  const { side, kind, outgoingId, incomingId } = trim ?? {};
  // The range doesn't depend on how far the trim has gone, so it is asked for with delta 0 and
  // depends on the separate fields. A step of the delta then doesn't compute it again.
  const reach = useMemo(
    () => (sequence && side && kind ? trimReach(project, sequence, { side, kind, outgoingId, incomingId, delta: 0 }) : { min: 0, max: 0 }),
    [project, sequence, side, kind, outgoingId, incomingId],
  );
  // This return has to stay below the hooks, which React needs in the same order at every render.
  if (!trim || !sequence) return null;
  const { timebase, displayFormat } = sequence.settings;
  // A side without a clip gives an empty name, which TrimSideView shows as a dash.
  const nameOf = (id: string | undefined) => findClip(sequence, id ?? '')?.name ?? '';
  return (
    <section ref={area} className="monitor-trim" aria-label={t('Trim Edit')} tabIndex={-1}>
      <div className="monitor-trim__sides">
        <TrimSideView label={t('Outgoing')} name={nameOf(trim.outgoingId)} picture={frames?.outgoing} />
        <TrimSideView label={t('Incoming')} name={nameOf(trim.incomingId)} picture={frames?.incoming} />
      </div>
      <p className="mv-cut">
        <b role="status">{describeTrim(trim)}</b>
        {' '}
        {t('{name} · cut at {value} · range {min}…{max}', {
          name: trackById(sequence, trim.trackId)?.name ?? '', value: formatFramesAs(trim.cutAt, timebase, displayFormat), ...reach,
        })}
      </p>
      <div className="monitor-trim__bar">
        <SegmentedControl
          label={t('Side')} value={trim.side} onChange={(side) => updateTrimMode({ side })}
          options={SIDE_OPTIONS}
        />
        <SegmentedControl
          label={t('Kind of trim')} value={trim.kind} onChange={(kind) => updateTrimMode({ kind })}
          options={KIND_OPTIONS}
        />
      </div>
      <div className="monitor-trim__bar">
        {[-5, -1, 1, 5].map((step) => (
          <Button
            key={step} size="sm" tip={hasTips ? t('Trim {value}{step} frames', { value: step > 0 ? '+' : '', step }) : undefined}
            onClick={() => nudgeTrim(step)}
          >
            {step > 0 ? `+${step}` : step}
          </Button>
        ))}
        <span />
        <Button size="sm" variant="ghost" onClick={leave}>{t('Cancel')}</Button>
        <Button size="sm" variant="primary" onClick={apply}>{t('Apply')}</Button>
      </div>
    </section>
  );
}
