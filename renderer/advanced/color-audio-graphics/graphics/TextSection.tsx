/*
 * Edits the words of a layer and how they are set. The text area rewords the layer through
 * `layerEdit`, while the controls below it send `textStyleEdit` only the fields that change. The
 * shared `typing` store holds the id of a layer whose words should take the cursor; the text area
 * answers such a request and then clears it.
 */
import { memo, useEffect, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { TextStyle } from '../../../../src/core/model/graphics';
import { defaultTextStyle } from '../../../../src/core/model/graphics';
import { rewordLayer } from '../../../model/simple/titles/simpleText';
import { FONT_STYLES } from '../../../model/titles/graphic';
import { fontOptions } from '../../../render/overlay/fonts';
import { Button, NumberField, Section, SelectField, SliderRow, TextArea, useStore } from '../../../ui';
import { typing } from '../../core/commands/addTitle';
import { followed, mutate } from '../../core/store/edits';
import { Row, ToolButton } from './controls';
import type { LayerPlace } from './layerEdits';
import { layerEdit, textStyleEdit } from './layerEdits';

/**
 * The letters are the same in all languages. The translated tip is also the button's accessible
 * name, as a single letter says little.
 */
const ALIGNMENTS: readonly { value: TextStyle['align']; letter: string; tip: string }[] = [
  { value: 'left', letter: 'L', tip: t('Left') }, { value: 'center', letter: 'C', tip: t('Center') },
  { value: 'right', letter: 'R', tip: t('Right') }, { value: 'justify', letter: 'J', tip: t('Justify') },
];

/**
 * The names of the boolean fields of `TextStyle`. Each field maps to its own name or to `never`,
 * and the lookup at the end joins them: of `{ underline: boolean; fontSize: number }` only
 * `'underline'` is left.
 */
type Switch = { [Field in keyof TextStyle]: TextStyle[Field] extends boolean ? Field : never }[keyof TextStyle];

/**
 * Superscript and subscript name each other in `excludes`. A click on superscript while subscript
 * is on writes `{ superscript: true, subscript: false }` as one edit, so the two are never
 * switched on together from here. Small caps and all caps have no such tie.
 */
const SWITCHES: readonly { field: Switch; letters: string; tip: string; excludes?: Switch }[] = [
  { field: 'fauxBold', letters: 'B', tip: t('Faux bold') }, { field: 'fauxItalic', letters: 'I', tip: t('Faux italic') },
  { field: 'underline', letters: 'U', tip: t('Underline') }, { field: 'smallCaps', letters: 'Aa', tip: t('Small caps') },
  { field: 'allCaps', letters: 'AA', tip: t('All caps') }, { field: 'superscript', letters: 'x²', tip: `${t('Superscript')} x²`, excludes: 'subscript' },
  { field: 'subscript', letters: 'x₂', tip: `${t('Subscript')} x₂`, excludes: 'superscript' },
];

/**
 * A range has to include 0, because that is what every one of these sliders resets to.
 */
const SPACES = [
  { field: 'tracking', label: t('Tracking'), min: -200, max: 800 },
  { field: 'kerning', label: t('Kerning'), min: -200, max: 800 },
  { field: 'leading', label: t('Leading'), min: -100, max: 400 },
  { field: 'baselineShift', label: t('Baseline Shift'), min: -200, max: 200 },
] as const;

/** The words of a layer. They take the cursor when somebody has begun to type on the picture. */
function Words({ text = '', place }: { text?: string; place: LayerPlace }) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Compares with this layer's id, so a request for another layer leaves the cursor where it is.
  const isWanted = useStore(typing, ({ layerId }) => layerId === place.layerId);
  useEffect(() => {
    if (!isWanted) return;
    field.current?.focus();
    // With all the words selected, the first key typed replaces them.
    field.current?.select();
    // Clears the request once it is met. Otherwise the field would take the cursor again whenever
    // it is mounted anew for this layer, and a second request for the same layer wouldn't change
    // `isWanted` and so wouldn't run the effect.
    typing.set({ layerId: null });
  }, [isWanted]);
  // The graphic is taken from the project being edited, not from an earlier state. It can be
  // asserted because the layer handed over is one of its own.
  return (
    <TextArea
      ref={field} label={t('Text')} hideLabel rows={2} spellCheck={false} dir="auto" value={text}
      onChange={({ target: { value } }) => mutate(t('Edit Text'), layerEdit(place, (now, _, project) => rewordLayer(project, project.graphics[place.graphicId]!, now, value)))}
    />
  );
}

interface TypeProps {
  /**
   * When missing, the controls show the default style. That alone writes nothing to the layer.
   */
  textStyle?: TextStyle;
  place: LayerPlace;
  fonts: readonly string[];
}

/** How the words are set. */
const Type = memo(({ textStyle: style = defaultTextStyle(), place, fonts }: TypeProps) => {
  // For single clicks and choices. Font size and the spacing sliders use `followed` instead, which
  // makes an edit of each value that the control reports.
  const change = (label: string, part: Partial<TextStyle>) => mutate(label, textStyleEdit(place, part));
  const isVertical = style.orientation === 'vertical';
  return (
    <>
      <div className="gfx-line">
        <SelectField
          label={t('Font family')} hideLabel size="sm" className="gfx-grow" value={style.fontFamily} options={fontOptions(fonts, style.fontFamily)}
          onChange={({ target }) => change(t('Font'), { fontFamily: target.value })}
        />
        <SelectField
          label={t('Font style')} hideLabel size="sm" value={style.fontStyle} options={FONT_STYLES.map((name) => ({ value: name, label: name }))}
          onChange={({ target }) => change(t('Font Style'), { fontStyle: target.value })}
        />
        <NumberField
          label={t('Font size')} min={1} max={800} precision={1} value={style.fontSize}
          {...followed(t('Font Size'), (fontSize: number) => textStyleEdit(place, { fontSize }))}
        />
      </div>
      <div className="gfx-tools is-text">
        {ALIGNMENTS.map(({ value, letter, tip }) => (
          <Button key={value} variant="ghost" size="sm" className="mv-btn--icon" tip={tip} aria-label={tip} pressed={style.align === value} onClick={() => change(t('Align Text'), { align: value })}>
            {letter}
          </Button>
        ))}
        <hr />
        {SWITCHES.map(({ field, letters, tip, excludes }) => (
          <Button
            key={field} variant="ghost" size="sm" className="mv-btn--icon" tip={tip} aria-label={tip} pressed={style[field]}
            onClick={() => change(t('Text Style'), { [field]: !style[field], ...excludes && { [excludes]: false } })}
          >
            {letters}
          </Button>
        ))}
        <hr />
        <ToolButton
          icon="vertical-type" label={t('Orientation')} pressed={isVertical}
          onClick={() => change(t('Orientation'), { orientation: isVertical ? 'horizontal' : 'vertical' })}
        />
      </div>
      {SPACES.map(({ field, label, min, max }) => (
        <Row key={field} label={label}>
          <SliderRow
            hideLabel label={label} min={min} max={max} reset={0} center field={{ precision: 0 }} value={style[field]}
            {...followed(label, (value: number) => textStyleEdit(place, { [field]: value }))}
          />
        </Row>
      ))}
    </>
  );
});

/**
 * `text` is kept out of what `Type` gets, so typing doesn't redraw the font controls, as long as
 * `place`, `fonts` and the style remain the same objects.
 */
export const TextSection = ({ text, ...type }: TypeProps & { text?: string }) => (
  <Section title={t('Text')}>
    <Words text={text} place={type.place} />
    <Type {...type} />
  </Section>
);
