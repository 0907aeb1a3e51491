/*
 * Shows and edits how a layer is placed: buttons that align and distribute in the section's
 * header, and below them a row for each value. Position, scale, rotation and opacity can have
 * keyframes, so they are read at the playhead with `useLayerValue` and written back with `setting`
 * at the time that `layerEdit` supplies. Anchor and aspect lock have no keyframes and are assigned
 * directly. The header's buttons first measure the title as it is shown, then move layers by those
 * measurements.
 */
import { memo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { LayerEdge, SeenTitle } from '../../../model/titles/alignment';
import { alignLayers, distributeLayers } from '../../../model/titles/alignment';
import type { LayerProperty } from '../../../model/titles/layerValues';
import { animateLayer, isLayerAnimated, layerValueAt, setLayerValue, stopLayerAnimation } from '../../../model/titles/layerValues';
import { seenTitle } from '../../../render/overlay/itemBox';
import type { EditorIconName } from '../../../ui';
import { Checkbox, EditorIcon, NumberField, Section, SliderRow } from '../../../ui';
import { selectedLayers, titleFrame, titleTime } from '../../core/commands/subjects';
import type { ProjectEdit } from '../../core/store/edits';
import { followed, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { Row, ToolButton } from './controls';
import type { LayerPlace } from './layerEdits';
import { layerEdit, titleEdit } from './layerEdits';

/**
 * All but `edge` is spread onto a `ToolButton`, so the other keys have to be named like its props.
 */
const EDGES: readonly { edge: LayerEdge; icon: EditorIconName; label: string }[] = [
  { edge: 'left', icon: 'align-left', label: t('Align left') },
  { edge: 'center-h', icon: 'align-center-h', label: t('Align center-h') },
  { edge: 'right', icon: 'align-right', label: t('Align right') },
  { edge: 'top', icon: 'align-top', label: t('Align top') },
  { edge: 'center-v', icon: 'align-center-v', label: t('Align center-v') },
  { edge: 'bottom', icon: 'align-bottom', label: t('Align bottom') },
];

/**
 * The values keep the names they have in the layer, so that a row can pass its rest props on as a
 * partial layer.
 */
interface TransformProps extends Pick<GraphicLayer, LayerProperty | 'keyframes' | 'anchor' | 'lockAspect'> {
  place: LayerPlace;
  /**
   * A group gets the opacity row alone, and that without a keyframe button.
   */
  isGroup: boolean;
  isAligned: boolean;
}

/**
 * The record type demands a name for every animatable property, so a new one doesn't compile until
 * it is added. The names are put into sentences: `Animate {property}` becomes "Animate position".
 */
const PROPERTIES: Readonly<Record<LayerProperty, string>> = {
  position: t('position'), scale: t('scale'), rotation: t('rotation'), opacity: t('opacity'),
};

/** Starts a property's keyframes at the playhead, or removes them. */
export const LayerKeyframeToggle = memo(({ place, keyframes, property }: { place: LayerPlace; property: LayerProperty } & Pick<GraphicLayer, 'keyframes'>) => {
  const isAnimated = isLayerAnimated({ keyframes }, property);
  const named = { property: PROPERTIES[property] };
  const tip = isAnimated ? t('{property} is animated — click to remove its keyframes', named) : t('Animate {property} from this frame', named);
  // Starting keyframes needs the time that the edit supplies; removing them concerns the whole
  // property, so no time is passed.
  const toggle = () => (isAnimated
    ? mutate(t('Remove {property} keyframes', named), layerEdit(place, (now) => stopLayerAnimation(now, property)))
    : mutate(t('Animate {property}', named), layerEdit(place, (now, time) => animateLayer(now, property, time))));
  return (
    <button type="button" className="gfx-watch" aria-pressed={isAnimated} aria-label={tip} data-tip={tip} onClick={toggle}>
      <EditorIcon name={isAnimated ? 'keyframe' : 'keyframe-hollow'} size={13} />
    </button>
  );
});

/** What the row of a property is drawn for. It isn't drawn again for the others: a hand on the picture changes one with every frame. */
type ValueProps<P extends LayerProperty> = Pick<GraphicLayer, P | 'keyframes'> & { place: LayerPlace };

/** A value as it is at the playhead. Only what is animated follows it. */
function useLayerValue<P extends LayerProperty>(layer: Pick<GraphicLayer, P | 'keyframes'>, property: P): GraphicLayer[P] {
  // Without keyframes the selector answers 0 at any playhead, so its result doesn't change while
  // the title plays and the row isn't redrawn for it. With keyframes it answers the title's time,
  // which differs from frame to frame.
  const time = useApp((state) => (isLayerAnimated(layer, property) ? titleTime(state) : 0));
  // The 0 stands in for the time only where there is no keyframe that it could be measured
  // against.
  return layerValueAt(layer, property, time);
}

/** Sets a property to what a control's value makes of it. */
const setting = <P extends LayerProperty>(place: LayerPlace, property: P, label: string, valueFor: (value: number) => GraphicLayer[P]) =>
  followed(label, (value: number): ProjectEdit => layerEdit(place, (now, time) => setLayerValue(now, property, valueFor(value), time)));

const POSITION = { step: 0.002, precision: 4 };
const ANCHOR = { step: 0.01, precision: 3 };
/**
 * Starts at 1, so these fields offer neither a scale of 0, at which a layer would vanish, nor a
 * mirrored one.
 */
const SCALE = { min: 1, max: 1000, precision: 1 };

const PositionRow = memo(({ place, ...layer }: ValueProps<'position'>) => {
  const [x, y] = useLayerValue(layer, 'position');
  // Position is stored as a pair, so each field sends the other coordinate along as last drawn: at
  // `[0.5, 0.4]`, entering 0.6 for X writes `[0.6, 0.4]`.
  const set = (valueFor: (value: number) => GraphicLayer['position']) => setting(place, 'position', t('Position'), valueFor);
  return (
    <Row label={t('Position')} isFollowing leading={<LayerKeyframeToggle place={place} keyframes={layer.keyframes} property="position" />}>
      <NumberField label={t('Position X')} value={x} {...POSITION} {...set((value) => [value, y])} />
      <NumberField label={t('Position Y')} value={y} {...POSITION} {...set((value) => [x, value])} />
    </Row>
  );
});

/** A text that runs across stands at its position by its alignment, not by its anchor. */
const AnchorRow = memo(({ place, anchor, isAligned }: { place: LayerPlace; isAligned: boolean } & Pick<GraphicLayer, 'anchor'>) => {
  // Writes a single axis in place. Unlike position, the anchor needs no time and leaves its other
  // axis alone.
  const anchorAt = (axis: 0 | 1) => followed(t('Anchor Point'), (value: number) => layerEdit(place, (now) => { now.anchor[axis] = value; }));
  // Only X is disabled for aligned text; Y can still be set.
  return (
    <Row label={t('Anchor')}>
      <NumberField label={t('Anchor X')} value={anchor[0]} disabled={isAligned} {...ANCHOR} {...anchorAt(0)} />
      <NumberField label={t('Anchor Y')} value={anchor[1]} {...ANCHOR} {...anchorAt(1)} />
    </Row>
  );
});

const ScaleRow = memo(({ place, lockAspect, ...layer }: ValueProps<'scale'> & Pick<GraphicLayer, 'lockAspect'>) => {
  const [x, y] = useLayerValue(layer, 'scale');
  const set = (valueFor: (value: number) => GraphicLayer['scale']) => setting(place, 'scale', t('Scale'), valueFor);
  // Under the lock, X drives both axes and Y is disabled: from `[100, 50]`, entering 80 for X
  // writes `[80, 80]`, and without the lock `[80, 50]`. Ticking the lock itself changes no scale,
  // so unequal values stay until X is next edited.
  return (
    <Row label={t('Scale')} isFollowing leading={<LayerKeyframeToggle place={place} keyframes={layer.keyframes} property="scale" />}>
      <Checkbox label={t('lock')} checked={lockAspect} onChange={(isLocked) => mutate(t('Lock Aspect'), layerEdit(place, (now) => { now.lockAspect = isLocked; }))} />
      <NumberField label={t('Scale X')} value={x} {...SCALE} {...set((value) => [value, lockAspect ? value : y])} />
      <NumberField label={t('Scale Y')} value={y} {...SCALE} disabled={lockAspect} {...set((value) => [x, value])} />
    </Row>
  );
});

/**
 * `useLayerValue` is a hook, though it is called among the props here. It has to run on every draw
 * and so mustn't move behind a condition.
 */
const RotationRow = memo(({ place, ...layer }: ValueProps<'rotation'>) => (
  <Row label={t('Rotation')} leading={<LayerKeyframeToggle place={place} keyframes={layer.keyframes} property="rotation" />}>
    <SliderRow
      hideLabel label={t('Rotation')} min={-360} max={360} reset={0} center field={{ precision: 1, unit: '°' }}
      value={useLayerValue(layer, 'rotation')} {...setting(place, 'rotation', t('Rotation'), (value) => value)}
    />
  </Row>
));

/**
 * For a group `leading` is false, and `Row` then draws an empty element in that place, which keeps
 * the columns in line.
 */
const OpacityRow = memo(({ place, isGroup, ...layer }: ValueProps<'opacity'> & { isGroup: boolean }) => (
  <Row label={t('Opacity')} leading={!isGroup && <LayerKeyframeToggle place={place} keyframes={layer.keyframes} property="opacity" />}>
    <SliderRow
      hideLabel label={t('Opacity')} min={0} max={100} reset={100} field={{ precision: 1, unit: '%' }}
      value={useLayerValue(layer, 'opacity')} {...setting(place, 'opacity', t('Opacity'), (value) => value)}
    />
  </Row>
));

/** Where a layer stands, how large it is, and how it lies. A group has no place of its own: it lends its layers its opacity. */
const Transform = ({ place, isGroup, isAligned, anchor, lockAspect, keyframes, position, scale, rotation, opacity }: TransformProps) => (
  <>
    {!isGroup && (
      <>
        <PositionRow {...{ place, position, keyframes }} />
        <AnchorRow {...{ place, anchor, isAligned }} />
        <ScaleRow {...{ place, scale, lockAspect, keyframes }} />
        <RotationRow {...{ place, rotation, keyframes }} />
      </>
    )}
    <OpacityRow {...{ place, isGroup, opacity, keyframes }} />
  </>
);

/** Aligns the edited layer to the frame, and spaces several selected ones evenly. */
const AlignTools = memo(({ graphicId, layerId }: LayerPlace) => {
  // Spacing evenly takes at least three layers: with two there is none in between to move.
  const canDistribute = useApp((state) => selectedLayers(state).length > 2);
  const edit = (label: string, change: (graphic: Graphic, seen: SeenTitle) => void) => {
    // Reads the title at the moment of the click, so this component needn't subscribe to it and be
    // redrawn with every change. The title may be gone by then, in which case nothing is done.
    const shown = getState().project.graphics[graphicId];
    if (!shown) return;
    // Measured before the edit begins, at the current time and frame size. The callback gets these
    // measurements together with the graphic it may change.
    const seen = seenTitle(shown, titleTime(), titleFrame());
    mutate(label, titleEdit(graphicId, (graphic) => change(graphic, seen)));
  };
  // Distributing takes all selected layers as they are at the click, whereas the align buttons
  // move only the edited layer, even when several are selected.
  const distribute = (along: 'horizontal' | 'vertical') => edit(t('Distribute'), (graphic, seen) => distributeLayers(graphic, selectedLayers(), along, seen));
  return (
    <div className="gfx-tools">
      {EDGES.map(({ edge, ...tool }) => (
        <ToolButton key={edge} {...tool} onClick={() => edit(t('Align'), (graphic, seen) => alignLayers(graphic, [layerId], edge, seen))} />
      ))}
      <hr />
      <ToolButton icon="distribute-h" label={t('Distribute horizontally')} disabled={!canDistribute} onClick={() => distribute('horizontal')} />
      <ToolButton icon="distribute-v" label={t('Distribute vertically')} disabled={!canDistribute} onClick={() => distribute('vertical')} />
    </div>
  );
});

/**
 * Spreading `place` gives `AlignTools` two plain strings. Its memo then compares ids, so a new
 * `place` object with the same ids doesn't redraw the buttons.
 */
export const TransformSection = memo((props: TransformProps) => (
  <Section title={t('Align and Transform')} actions={<AlignTools {...props.place} />}><Transform {...props} /></Section>
));
