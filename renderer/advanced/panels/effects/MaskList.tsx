/*
 * Shows the masks of one effect and turns what is done to them into named project edits. The
 * buttons at the top add a mask, and below them each mask has a group with its own controls. Edits
 * go through effectEdit, which looks the effect up again from its place when the edit runs, so the
 * props drawn here are read and not written. Tracking reads the same analysis store as the
 * stabiliser and the titles, so a run for another subject disables the tracking buttons here.
 */
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { EffectInstance, Mask, MaskKind } from '../../../../src/core/model/effects';
import { faultIn } from '../../../bridge/faults';
import { addMask } from '../../../model/attributes/addEffects';
import { createMask } from '../../../render/masks/mask';
import { Button, Checkbox, IconButton, SliderRow, useStore } from '../../../ui';
import { NUMBER_WIDTH } from '../../controls';
import type { ProjectEdit } from '../../core/store/edits';
import { followed, mutate } from '../../core/store/edits';
import { measurePhotos } from '../../media/changedFiles';
import { analysis, stopAnalysis } from '../../media/tracking/analysis';
import { trackMask } from '../../media/tracking/trackMask';
import type { EffectPlace } from './effectEdits';
import { effectEdit } from './effectEdits';

/**
 * A button that adds a mask: `kind` goes to createMask and `undo` names the edit.
 */
interface NewMask {
  kind: MaskKind;
  label: string;
  tip: string;
  undo: string;
}

/**
 * The texts are translated once, when the module is loaded, so the language has to be set by then.
 * There is no button for a matte, though the list below can show one.
 */
const NEW_MASKS: readonly NewMask[] = [
  { kind: 'ellipse', label: t('Ellipse'), tip: t('Ellipse mask'), undo: t('Add Ellipse Mask') },
  { kind: 'rectangle', label: t('Rectangle'), tip: t('Rectangle mask'), undo: t('Add Rectangle Mask') },
  { kind: 'bezier', label: t('Freehand'), tip: t('Freehand mask: draw it on the Program Monitor'), undo: t('Add Freehand Mask') },
];

/**
 * `field` is both the property read from the mask and the one written back. A range that starts
 * below zero gets a slider centred on zero: Expansion, from -200 to 200, does, and the other two
 * don't. What is left after the named properties, here `unit`, goes on to the number field, so
 * just Opacity shows a unit.
 */
const AMOUNTS = [
  { field: 'feather', label: t('Feather'), undo: t('Mask Feather'), min: 0, max: 200, reset: 10 },
  { field: 'opacity', label: t('Opacity'), undo: t('Mask Opacity'), min: 0, max: 100, reset: 100, unit: '%' },
  { field: 'expansion', label: t('Expansion'), undo: t('Mask Expansion'), min: -200, max: 200, reset: 0 },
] as const;

/**
 * The empty first element keeps the column in which a parameter row has its stopwatch, so that the
 * names line up.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="fx-row"><i /><span className="fx-row__name">{label}</span><div className="fx-row__control">{children}</div></div>
);

/** Follows the picture under a mask, or stops that. */
function TrackButtons({ clipId, effectId, mask: { id, name } }: { clipId: string; effectId: string; mask: Mask }) {
  // Takes just the subject, so progress within a run leaves the result the same. It is undefined
  // while nothing runs.
  const running = useStore(analysis, (state) => state.running?.subject);
  // The subject of a run that tracks a mask is the mask's own id, so Stop appears at that mask and
  // not at its neighbours.
  if (running === id) return <Button once size="sm" onClick={stopAnalysis}>{t('Stop')}</Button>;
  // A run for something else, such as another mask or a clip, disables both directions until it
  // ends.
  const track = { once: true, size: 'sm', disabled: running !== undefined } as const;
  return (
    <>
      <Button
        {...track} tip={t('Track backward from the playhead')} aria-label={t('Track back: {name}', { name })}
        onClick={() => void trackMask(clipId, effectId, id, 'backward')}
      >
        {t('Track back')}
      </Button>
      <Button
        {...track} tip={t('Track forward from the playhead')} aria-label={t('Track on: {name}', { name })}
        onClick={() => void trackMask(clipId, effectId, id, 'forward')}
      >
        {t('Track on')}
      </Button>
    </>
  );
}

/** The masks that limit an effect to a part of the picture. */
export function MaskList({ clipId, effect: { id: instanceId, effectId, masks = [] } }: { clipId: string; effect: EffectInstance }) {
  // The effect's `id` is renamed to `instanceId` above, because `effectId` names its kind and may
  // occur more than once on a clip.
  const place: EffectPlace = { clipId, effectId, instanceId };
  // The change is merged one level deep: clearing the movement passes `keyframes: {}`, which
  // replaces the whole keyframes object of the mask instead of emptying its offsets alone.
  const changed = (mask: Mask, change: Partial<Mask>): ProjectEdit => effectEdit(place, (effect) => {
    // Searches the effect that the edit was given, by id, since the `mask` from the props is what
    // was drawn. If it has gone meanwhile, false reports that nothing was changed.
    const found = effect.masks?.find(({ id }) => id === mask.id);
    return found ? Object.assign(found, change) : false;
  });
  // An effect without masks shows the add buttons alone. A matte gets no tracking buttons, and the
  // hint about dragging appears once there is a mask of another kind.
  return (
    <div role="group" aria-label={t('Masks')}>
      <div className="fx-masks">
        <h4 className="mv-label">{t('Masks')}</h4>
        {NEW_MASKS.map(({ kind, label, tip, undo }) => (
          <Button
            key={kind} variant="ghost" size="sm" tip={tip}
            onClick={() => {
              // The mask is created inside the edit, so it exists only if the effect is found.
              // `time` is the playhead as the effect's keyframes count it.
              mutate(undo, effectEdit(place, (effect, clip, time, context) => addMask(context, clip, effect, createMask(kind), time)));
              // Started after the edit and not waited for, so the mask doesn't depend on it. A
              // failure goes to faultIn instead of becoming an unhandled rejection.
              void measurePhotos().catch(faultIn('Measuring photos'));
            }}
          >
            {label}
          </Button>
        ))}
      </div>
      {masks.map((mask) => (
        <div key={mask.id} role="group" aria-label={mask.name} className="fx-mask">
          <header>
            <strong className="mv-cut" dir="auto">{mask.tracked ? t('{name} · tracked', { name: mask.name }) : mask.name}</strong>
            {mask.kind !== 'matte' && <TrackButtons clipId={clipId} effectId={instanceId} mask={mask} />}
            <IconButton
              icon="close" iconSize={12} size="sm" label={t('Delete {name}', { name: mask.name })} tip={t('Delete mask')}
              onClick={() => mutate(t('Delete Mask'), effectEdit(place, (effect) => { effect.masks = effect.masks?.filter(({ id }) => id !== mask.id); }))}
            />
          </header>
          {AMOUNTS.map(({ field, label, undo, min, max, reset, ...unit }) => (
            <Row key={field} label={label}>
              <SliderRow
                hideLabel label={label} min={min} max={max} reset={reset} center={min < 0} value={mask[field]} field={{ precision: 1, width: NUMBER_WIDTH, ...unit }}
                {...followed(undo, (value: number) => changed(mask, { [field]: value }))}
              />
            </Row>
          ))}
          <div className="fx-row is-bool">
            <i /><span />
            <div className="fx-row__control">
              <Checkbox label={t('Inverted')} checked={mask.inverted} onChange={(inverted) => mutate(t('Invert Mask'), changed(mask, { inverted }))} />
            </div>
          </div>
          {(mask.keyframes?.offset?.length ?? 0) > 0 && (
            <Row label="">
              <Button size="sm" onClick={() => mutate(t('Clear Mask Tracking'), changed(mask, { keyframes: {}, tracked: false }))}>{t('Clear movement')}</Button>
            </Row>
          )}
        </div>
      ))}
      {masks.some(({ kind }) => kind !== 'matte') && <p className="fx-note">{t('Drag a mask on the Program Monitor to move it; drag its handles to shape it.')}</p>}
    </div>
  );
}
