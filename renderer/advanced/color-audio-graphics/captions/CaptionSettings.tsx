/*
 * Shows two collapsible sections for captions: the rules by which text is spread over a track, and
 * the look of a caption style. Rule changes go to the shown track, while style changes go to the
 * project's captionStyles record under the given id, so they reach whatever uses that style.
 * Controls that can move through many values wrap their edit in `followed`; selects and text
 * fields make a named edit with each change. The edits look up their target again when they run
 * instead of changing the objects that were drawn.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionStyle, CaptionTrack } from '../../../../src/core/model/captions';
import { deepCopy } from '../../../../src/core/model/copy';
import { newId } from '../../../../src/core/model/ids';
import { useFontFamilies } from '../../../media/reading/installedFonts';
import { fontOptions } from '../../../render/overlay/fonts';
import { Button, ColorField, FieldRow, NumberField, Section, SelectField, SliderRow, TextField } from '../../../ui';
import type { ProjectEdit } from '../../core/store/edits';
import { followed, mutate } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { editCaptionTrack, shownTrackEdit } from './captionEdits';

/**
 * The numeric fields of a caption track that a row of RULES can both read and write by its key.
 */
type Rule = 'maxLineLength' | 'minDurationSeconds' | 'gapFrames';

/**
 * `label` names the control and its tip, `undo` names the edit. `step` also decides the decimals:
 * 0.1 gives one, and a rule without a step counts in whole numbers.
 */
const RULES: readonly { field: Rule; label: string; undo: string; unit: string; min: number; max: number; step?: number }[] = [
  { field: 'maxLineLength', label: t('Maximum length'), undo: t('Maximum Length'), unit: t('chars'), min: 10, max: 120 },
  { field: 'minDurationSeconds', label: t('Minimum duration'), undo: t('Minimum Duration'), unit: t('s min'), min: 0.1, max: 10, step: 0.1 },
  { field: 'gapFrames', label: t('Gap between captions'), undo: t('Gap'), unit: t('gap'), min: 0, max: 50 },
];

/** The rules by which a text is spread over a track's captions. */
export const CaptionRules = ({ track }: { track: CaptionTrack }) => (
  <Section title={t('Caption settings')} defaultOpen={false}>
    <div className="captions-line is-rules">
      {RULES.map(({ field, label, undo, unit, min, max, step = 1 }) => (
        <span key={field} data-tip={label}>
          <NumberField
            label={label} min={min} max={max} step={step} precision={step < 1 ? 1 : 0} width={38} value={track[field]}
            {...followed(undo, (value: number) => shownTrackEdit((now) => { now[field] = value; }))}
          />
          {unit}
        </span>
      ))}
      <SelectField
        label={t('Lines')} hideLabel size="sm" options={[{ value: '1', label: t('Single') }, { value: '2', label: t('Double') }]} value={String(track.lines)}
        onChange={({ target }) => editCaptionTrack(t('Lines'), (now) => { now.lines = Number(target.value); })}
      />
    </div>
  </Section>
);

/**
 * 'none' also hides the row for edge colour and width; what the style holds for them is kept for
 * when an edge is chosen again.
 */
const EDGES = [
  { value: 'none', label: t('None') }, { value: 'drop-shadow', label: t('Drop Shadow') }, { value: 'raised', label: t('Raised') },
  { value: 'depressed', label: t('Depressed') }, { value: 'uniform', label: t('Uniform (stroke)') },
];
const ALIGNMENTS = [{ value: 'left', label: t('Left') }, { value: 'center', label: t('Center') }, { value: 'right', label: t('Right') }];
const PLACES = [{ value: 'top', label: t('Top') }, { value: 'middle', label: t('Middle') }, { value: 'bottom', label: t('Bottom') }];

/** Chooses among the project's styles, once there are several. Captions with a style of their own keep it. */
function StyleChoice({ styleId }: { styleId: string }) {
  // Read from the project and not from the track, because tracks share the styles.
  const styles = useApp(({ project }) => project.captionStyles);
  const options = Object.values(styles).map(({ id, name }) => ({ value: id, label: name }));
  // With fewer than two styles there is nothing to choose between, so no control is drawn.
  if (options.length < 2) return null;
  const choose = (chosen: string) => editCaptionTrack(t('Track style'), (track) => {
    track.styleId = chosen;
    // Cues that carry the former track style by id move along with the track. With the track on A
    // and cues on A, B and A, choosing C leaves C, B and C. Cues without a styleId are not
    // touched.
    for (const cue of track.cues) if (cue.styleId === styleId) cue.styleId = chosen;
  });
  return <SelectField label={t('Track style')} hideLabel size="sm" options={options} value={styleId} onChange={({ target }) => choose(target.value)} />;
}

/** How the captions of all tracks with this style look. */
export function CaptionTrackStyleEditor({ styleId }: { styleId: string }) {
  const style = useApp(({ project }) => project.captionStyles[styleId]);
  const fonts = useFontFamilies();
  // Comes after the hooks, which React needs to run in the same order on every render, even when
  // the style has gone.
  if (!style) return null;
  // Finds the style in the project that the edit is given, so it also works on a draft or on a
  // later state. It merges only the given fields, and answers false if the style no longer exists.
  const changed = (part: Partial<CaptionStyle>): ProjectEdit => ({ captionStyles }) => {
    const now = captionStyles[styleId];
    return now ? Object.assign(now, part) : false;
  };
  // For controls that deliver a finished value: each call is a named edit of its own.
  const change = (label: string, part: Partial<CaptionStyle>) => mutate(label, changed(part));
  // The select hands over a plain string, so the option list is what keeps the stored value within
  // those the field knows.
  const choice = (field: 'edgeStyle' | 'align' | 'verticalAlign', label: string, undo: string, options: typeof EDGES) => (
    <SelectField
      label={label} hideLabel size="sm" options={options} value={style[field]} onChange={({ target }) => change(undo, { [field]: target.value })}
    />
  );
  const color = (field: 'color' | 'edgeColor' | 'backgroundColor', label: string) =>
    <ColorField label={label} value={style[field]} {...followed(label, (value: string) => changed({ [field]: value }))} />;
  const duplicate = () => mutate(t('Create Track Style'), ({ captionStyles }) => {
    // The new id and name come after the spread so that they replace the copied ones. The deep
    // copy keeps later changes to one style from reaching nested values of the other.
    const copy = { ...deepCopy(style), id: newId('cstyle'), name: t('{name} copy', { name: style.name }) };
    // Stored under its own id, since the record is looked up by id. The track isn't switched to
    // the copy: the editor goes on showing the old style until another is chosen.
    captionStyles[copy.id] = copy;
  });
  // Opacity is stored as a share and edited in percent: 0.8 shows as 80, and entering 35 stores
  // 0.35. Rounding affects only what is shown, so 0.756 reads 76 but stays 0.756 until it is
  // edited.
  return (
    <Section title={t('Track style')} defaultOpen={false}>
      <StyleChoice styleId={styleId} />
      <div className="captions-line">
        <TextField label={t('Style name')} hideLabel value={style.name} onChange={({ target }) => change(t('Style Name'), { name: target.value })} />
        <Button size="sm" onClick={duplicate}>{t('Create Track Style…')}</Button>
      </div>
      <FieldRow label={t('Font')}>
        <SelectField
          label={t('Caption font')} hideLabel size="sm" options={fontOptions(fonts, style.fontFamily)} value={style.fontFamily}
          onChange={({ target }) => change(t('Caption Font'), { fontFamily: target.value })}
        />
      </FieldRow>
      <SliderRow
        label={t('Size')} min={12} max={160} reset={42} field={{ precision: 0, width: 56 }} value={style.fontSize}
        {...followed(t('Caption Size'), (fontSize: number) => changed({ fontSize }))}
      />
      <FieldRow label={t('Fill')}>{color('color', t('Caption Color'))}</FieldRow>
      <FieldRow label={t('Edge style')}>{choice('edgeStyle', t('Edge style'), t('Edge Style'), EDGES)}</FieldRow>
      {style.edgeStyle !== 'none' && (
        <FieldRow label={t('Edge')}>
          {color('edgeColor', t('Edge Color'))}
          <NumberField label={t('Edge Width')} min={0} max={20} precision={1} width={44} value={style.edgeWidth} {...followed(t('Edge Width'), (edgeWidth: number) => changed({ edgeWidth }))} />
        </FieldRow>
      )}
      <FieldRow label={t('Background')}>
        {color('backgroundColor', t('Caption Background'))}
        <NumberField
          label={t('Background Opacity')} min={0} max={100} precision={0} unit="%" width={44} value={Math.round(style.backgroundOpacity * 100)}
          {...followed(t('Background Opacity'), (percent: number) => changed({ backgroundOpacity: percent / 100 }))}
        />
      </FieldRow>
      <FieldRow label={t('Alignment')}>{choice('align', t('Alignment'), t('Caption Alignment'), ALIGNMENTS)}</FieldRow>
      <FieldRow label={t('Vertical alignment')}>{choice('verticalAlign', t('Vertical alignment'), t('Caption Position'), PLACES)}</FieldRow>
      <FieldRow label={t('Safe margin')}>
        <NumberField
          label={t('Safe Margin')} min={0} max={30} precision={1} unit="%" width={56} value={style.safeMarginPercent}
          {...followed(t('Safe Margin'), (safeMarginPercent: number) => changed({ safeMarginPercent }))}
        />
      </FieldRow>
    </Section>
  );
}
