/*
 * Draws the controls that paint one graphic layer: fill, strokes, background, shadow and text
 * mask. The current values come in as `appearance`, and `place` says which layer each edit is
 * written to. Ticks, selects and buttons go through `mutate` as single steps, while sliders,
 * number fields and colour fields spread `followed`, so that a drag shows its result as it goes.
 * The small components share one pattern: they are given a field's name, read that field from
 * `appearance` and write it back with `appearanceEdit`. Nothing is kept in local state, so what is
 * shown follows the stored layer.
 */
import { memo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { GradientStop, GraphicLayer, LayerAppearance, LayerStroke } from '../../../../src/core/model/graphics';
import { isTextKind } from '../../../model/titles/graphic';
import { Button, Checkbox, ColorField, NumberField, Section, SelectField, SliderRow } from '../../../ui';
import { followed, mutate } from '../../core/store/edits';
import { Row, ToolButton } from './controls';
import type { LayerPlace } from './layerEdits';
import { appearanceEdit, layerEdit } from './layerEdits';

/**
 * The names of the appearance fields whose type fits `Kind`. Each field maps to its own name or to
 * `never`, and indexing with all keys joins the names into a union, from which `never` drops out.
 * So `FieldOf<boolean>` has 'fillEnabled' but not 'gradientStops', and a tick can't be tied to a
 * number by mistake.
 */
type FieldOf<Kind> = { [Field in keyof LayerAppearance]-?: LayerAppearance[Field] extends Kind ? Field : never }[keyof LayerAppearance];

interface Props {
  appearance: LayerAppearance;
  place: LayerPlace;
}

/**
 * The values must be valid `fillKind` values: Paint casts the chosen one without checking it.
 */
const FILL_KINDS = [
  { value: 'solid', label: t('Solid') }, { value: 'linear-gradient', label: t('Linear Gradient') }, { value: 'radial-gradient', label: t('Radial Gradient') },
];
/**
 * Cast to a stroke's alignment when chosen, so only valid alignments may be listed.
 */
const STROKE_ALIGNMENTS = [{ value: 'inner', label: t('Inner') }, { value: 'outer', label: t('Outer') }, { value: 'center', label: t('Center') }];

/**
 * The undo step takes the name of the label unless `undo` is given, as it is where the two are
 * worded differently.
 */
function Tick({ appearance, place, field, label, undo = label }: Props & { field: FieldOf<boolean>; label: string; undo?: string }) {
  return <Checkbox label={label} checked={appearance[field]} onChange={(value) => mutate(undo, appearanceEdit(place, { [field]: value }))} />;
}

/**
 * The three field names are spelt out, because a colour is a plain string and `FieldOf` couldn't
 * tell it from other text fields.
 */
function Color({ appearance, place, field, label, undo }: Props & { field: 'fillColor' | 'backgroundColor' | 'shadowColor'; label: string; undo: string }) {
  return <ColorField label={label} value={appearance[field]} {...followed(undo, (value: string) => appearanceEdit(place, { [field]: value }))} />;
}

interface AmountProps extends Props {
  field: FieldOf<number>;
  label: string;
  /**
   * Names the undo step and also the slider's hidden label, which is fuller than the visible one:
   * 'Background Opacity' beside 'Opacity'.
   */
  undo: string;
  /**
   * Counted as the control shows it, after `factor`: an opacity stored from 0 to 1 has a `max` of
   * 100.
   */
  max: number;
  unit?: string;
  /** What the control shows for each 1 that is stored. */
  factor?: number;
}

/**
 * A slider from 0 to `max` in whole numbers. The stored value is multiplied by `factor` on the way
 * in and divided by it on the way out: with a factor of 100, a stored 0.5 shows as 50, and a hand
 * that stops at 75 stores 0.75. Both directions must use the same factor, or the value would jump
 * at the first touch.
 */
function Amount({ appearance, place, field, label, undo, max, unit, factor = 1 }: AmountProps) {
  return (
    <Row label={label}>
      <SliderRow
        hideLabel label={undo} min={0} max={max} field={{ precision: 0, unit }} value={appearance[field] * factor}
        {...followed(undo, (value: number) => appearanceEdit(place, { [field]: value / factor }))}
      />
    </Row>
  );
}

function Gradient({ appearance, place }: Props) {
  const { gradientStops, fillKind } = appearance;
  // Builds a whole new list in which only the stop at `at` is replaced. Stops keep their places,
  // so an offset dragged past its neighbour's doesn't swap the rows under the hand.
  const changed = (at: number, change: Partial<GradientStop>) =>
    appearanceEdit(place, { gradientStops: gradientStops.map((stop, i) => (i === at ? { ...stop, ...change } : stop)) });
  // Rows are keyed by position, which holds because stops are neither added, removed nor reordered
  // here. Only a linear gradient has an angle to set.
  return (
    <>
      {gradientStops.map(({ offset, color }, i) => (
        <Row key={i} label={t('Stop {number}', { number: i + 1 })}>
          <NumberField
            label={t('Offset of stop {number}', { number: i + 1 })} min={0} max={1} step={0.01} precision={2} width={48} value={offset}
            {...followed(t('Gradient Stop'), (value: number) => changed(i, { offset: value }))}
          />
          <ColorField label={t('Colour of stop {number}', { number: i + 1 })} value={color} {...followed(t('Gradient Stop'), (value: string) => changed(i, { color: value }))} />
        </Row>
      ))}
      {fillKind === 'linear-gradient' && <Amount {...{ appearance, place }} field="gradientAngle" label={t('Angle')} undo={t('Gradient Angle')} max={360} unit="°" />}
    </>
  );
}

/**
 * `isText` changes only how the alignment is shown: a text's strokes read 'outer' and the select
 * is disabled, while the stored alignment stays as it is.
 */
function Strokes({ appearance: { strokes }, place, isText }: Props & { isText: boolean }) {
  // Like the gradient's stops, a stroke is known by its index alone, and the whole list is written
  // back with one entry replaced.
  const changed = (at: number, change: Partial<LayerStroke>) =>
    appearanceEdit(place, { strokes: strokes.map((stroke, i) => (i === at ? { ...stroke, ...change } : stroke)) });
  // Pushes onto the list of the layer being edited, not onto the one that was drawn. The new
  // stroke goes last: 4 wide, black and outside.
  const add = () => mutate(t('Add Stroke'), layerEdit(place, ({ appearance }) => {
    appearance.strokes.push({ enabled: true, width: 4, color: '#000000', alignment: 'outer' });
  }));
  // Removing keeps all but the pressed index: of strokes a, b and c, pressing the second leaves a
  // and c, and c then has index 1.
  return (
    <>
      <Row label={t('Strokes')} leading={<ToolButton icon="plus" label={t('Add Stroke')} onClick={add} />}>{null}</Row>
      {strokes.map(({ width, color, alignment }, i) => (
        <Row
          key={i} label="" isNamed={false}
          leading={(
            <Button
              variant="ghost" size="sm" className="mv-btn--icon" aria-label={t('Remove Stroke')} tip={t('Remove Stroke')}
              onClick={() => mutate(t('Remove Stroke'), appearanceEdit(place, { strokes: strokes.filter((_, at) => at !== i) }))}
            >
              ×
            </Button>
          )}
        >
          <NumberField
            label={t('Stroke Width')} min={0} max={100} precision={1} width={44} value={width} {...followed(t('Stroke Width'), (value: number) => changed(i, { width: value }))}
          />
          <span data-tip={isText ? t('The strokes of a text lie around its letters.') : undefined}>
            <SelectField
              label={t('Stroke alignment')} hideLabel size="sm" options={STROKE_ALIGNMENTS} value={isText ? 'outer' : alignment} disabled={isText}
              onChange={({ target }) => mutate(t('Stroke Alignment'), changed(i, { alignment: target.value as LayerStroke['alignment'] }))}
            />
          </span>
          <ColorField label={t('Stroke Color')} value={color} {...followed(t('Stroke Color'), (value: string) => changed(i, { color: value }))} />
        </Row>
      ))}
    </>
  );
}

/**
 * Fill and strokes. A solid fill has its colour in the same line, the other kinds list their stops
 * below. These controls stay when the fill is switched off, unlike those of background and shadow.
 */
function Paint({ isText, ...own }: Props & { isText: boolean }) {
  const { appearance, place } = own;
  return (
    <>
      <div className="gfx-tick">
        <Tick {...own} field="fillEnabled" label={t('Fill')} />
        <SelectField
          label={t('Fill kind')} hideLabel size="sm" className="gfx-grow" options={FILL_KINDS} value={appearance.fillKind}
          onChange={({ target }) => mutate(t('Fill Kind'), appearanceEdit(place, { fillKind: target.value as LayerAppearance['fillKind'] }))}
        />
        {appearance.fillKind === 'solid' && <Color {...own} field="fillColor" label={t('Fill colour')} undo={t('Fill Color')} />}
      </div>
      {appearance.fillKind !== 'solid' && <Gradient {...own} />}
      <Strokes {...own} isText={isText} />
    </>
  );
}

/** How a layer is painted. */
export const AppearanceSection = memo(({ kind, appearance, place }: Props & Pick<GraphicLayer, 'kind'>) => {
  // Handed on by spreading, so each control still gets the same `appearance` and `place`. The
  // `memo` around this section compares those two and `kind`: it helps only while the caller
  // passes an unchanged `place` object.
  const own = { appearance, place };
  // Details of the background, the shadow and the mask are drawn only while their tick is set.
  // Clearing a tick writes that one field, so the colours and amounts are there again when it is
  // set once more.
  return (
    <Section title={t('Appearance')}>
      {/* A picture has colours of its own. */}
      {kind !== 'file' && <Paint {...own} isText={isTextKind(kind)} />}
      <div className="gfx-tick">
        <Tick {...own} field="backgroundEnabled" label={t('Background')} />
        {appearance.backgroundEnabled && <Color {...own} field="backgroundColor" label={t('Background Color')} undo={t('Background Color')} />}
      </div>
      {appearance.backgroundEnabled && (
        <>
          <Amount {...own} field="backgroundOpacity" label={t('Opacity')} undo={t('Background Opacity')} max={100} unit="%" factor={100} />
          <Amount {...own} field="backgroundSize" label={t('Size')} undo={t('Background Size')} max={100} />
          <Amount {...own} field="backgroundCornerRadius" label={t('Corner Radius')} undo={t('Corner Radius')} max={200} />
        </>
      )}
      <div className="gfx-tick">
        <Tick {...own} field="shadowEnabled" label={t('Shadow')} />
        {appearance.shadowEnabled && <Color {...own} field="shadowColor" label={t('Shadow Color')} undo={t('Shadow Color')} />}
      </div>
      {appearance.shadowEnabled && (
        <>
          <Amount {...own} field="shadowOpacity" label={t('Opacity')} undo={t('Shadow Opacity')} max={100} unit="%" factor={100} />
          <Amount {...own} field="shadowAngle" label={t('Angle')} undo={t('Shadow Angle')} max={360} unit="°" />
          <Amount {...own} field="shadowDistance" label={t('Distance')} undo={t('Shadow Distance')} max={200} />
          <Amount {...own} field="shadowSize" label={t('Size')} undo={t('Shadow Size')} max={200} />
          <Amount {...own} field="shadowBlur" label={t('Blur')} undo={t('Shadow Blur')} max={200} />
        </>
      )}
      <div className="gfx-tick">
        <Tick {...own} field="maskWithText" label={t('Mask with Text')} undo={t('Mask With Text')} />
        {appearance.maskWithText && <Tick {...own} field="maskInvert" label={t('Invert')} undo={t('Invert Mask')} />}
      </div>
    </Section>
  );
});
