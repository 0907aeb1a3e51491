/*
 * Picks the control for a parameter by its type and turns what that control hands back into a
 * ParamValue. Each branch guards against a value of the wrong shape by falling back to the
 * parameter's default or to fixed numbers. Previews and commits go straight to the caller's
 * onPreview and onCommit, so nothing is stored here. Forms without keyframes reach the same
 * control through the rows built at the end, which add the edit that stores the value.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { ParamValue, StoredParam } from '../../../src/core/model/animation';
import { evalParam } from '../../../src/core/model/keyframes';
import type { ParamDef } from '../../../src/core/model/params';
import type { LiveValueProps } from '../../ui';
import { Checkbox, ColorField, NumberField, SelectField, SliderRow } from '../../ui';
import type { ProjectEdit } from '../core/store/edits';
import { followed } from '../core/store/edits';
import type { ColorShift } from './ColorWheel';
import { ColorWheel } from './ColorWheel';
import type { CurveEditorProps } from './CurveEditor';
import { CurveEditor } from './CurveEditor';
import { FilterCurve } from './FilterCurve';
import { Control } from './form/Control';

export interface ParamControlProps extends LiveValueProps<ParamValue> {
  param: ParamDef;
  /** Whether the parameter belongs to a sound's effect. */
  isSound: boolean;
  disabled?: boolean;
}

/** Pixels. "16000 Hz" fits. */
export const NUMBER_WIDTH = 72;

const CHANNELS = ['red', 'green', 'blue'] as const;

/**
 * A colour name anywhere in the id, in either case, wins over the prefixes. So 'curveRed' gives
 * 'red', 'lumaSat' gives 'hue', and an id with neither gives 'master'.
 */
const channelOf = (id: string): CurveEditorProps['channel'] =>
  CHANNELS.find((channel) => id.toLowerCase().includes(channel)) ?? (/^(hue|luma|sat)/.test(id) ? 'hue' : 'master');

/**
 * Gives an empty list when neither the value nor the default is one, so callers must name a
 * fallback for each part that they take out.
 */
const numbers = (value: ParamValue, usual: ParamValue): number[] => (Array.isArray(value) ? value : Array.isArray(usual) ? usual : []);

/** Decimals that tell neighbouring steps apart. */
const decimalsOf = (step: number): number => (step < 1 ? Math.max(2, Math.ceil(-Math.log10(step))) : 1);

/** A word stands apart from its number, a sign doesn't. */
const written = (unit = ''): string => (/^[a-z]/i.test(unit) ? ` ${unit}` : unit);

/** Degrees. A slider over all the turns that an angle can be typed with would leap by many at each pixel. */
const TURN = { min: -360, max: 360 };

/** What the files of a parameter hold. */
const filesFor = (isSound: boolean) => (isSound
  ? { name: t('Audio'), extensions: ['wav', 'flac', 'mp3', 'aac', 'm4a', 'ogg'] }
  : { name: t('LUT / Look'), extensions: ['cube', 'look'] });

function Amount({ param, value, disabled, ...live }: ParamControlProps) {
  const { name, type, min = type === 'percent' ? 0 : -1000, max = type === 'percent' ? 100 : 1000, step = 1, unit } = param;
  const usual = Number(param.default);
  // Only the slider is narrowed for an angle. The number field still gets min and max, so 720 can
  // be typed where the parameter allows it.
  const range = type === 'angle' ? TURN : { min, max };
  return (
    <SliderRow
      hideLabel label={name} {...range} step={step} reset={usual} center={min < 0 && max > 0} disabled={disabled}
      value={typeof value === 'number' ? value : usual} field={{ min, max, precision: decimalsOf(step), unit: written(unit), width: NUMBER_WIDTH }} {...live}
    />
  );
}

/**
 * A point is stored as one pair, so each field commits both numbers: its own new one and the other
 * as last drawn. A null preview is passed on as null, not packed into a pair.
 */
function Place({ param: { name, default: usual }, value, onPreview, onCommit }: ParamControlProps) {
  // A missing part counts as 0.5: [0.25] is shown as 0.25 and 0.5.
  const [x = 0.5, y = 0.5] = numbers(value, usual);
  const field = { step: 0.005, precision: 4, width: NUMBER_WIDTH };
  return (
    <>
      <NumberField
        label={t('{name} X', { name })} value={x} {...field}
        onPreview={(next) => onPreview?.(next === null ? null : [next, y])} onCommit={(next) => onCommit([next, y])}
      />
      <NumberField
        label={t('{name} Y', { name })} value={y} {...field}
        onPreview={(next) => onPreview?.(next === null ? null : [x, next])} onCommit={(next) => onCommit([x, next])}
      />
    </>
  );
}

/** The control that suits a parameter. */
export function ParamControl(props: ParamControlProps) {
  const { param, value, isSound, onPreview, onCommit } = props;
  const { id, name: label, type, options = [], default: usual } = param;
  // Control edits a field of a record, so the bare value is wrapped as { value } and the rows
  // below name 'value' as their field. The casts are needed because the callbacks there aren't
  // typed for a ParamValue.
  const text = { value: String(value), disabled: false, onPreview: onPreview as (value: unknown) => void, onCommit: onCommit as (value: unknown) => void };
  switch (type) {
    case 'number': case 'percent': case 'angle': return <Amount {...props} />;
    case 'point': return <Place {...props} />;
    case 'bool': return <Checkbox label={label} hideLabel checked={Boolean(value)} onChange={onCommit} />;
    // A select element knows only strings. The options are written as strings for it, and the
    // choice is looked up again to commit the original value: picking '2' stores the number 2 if
    // the option held a number. A string without a matching option is committed as it is.
    case 'enum': return (
      <SelectField
        label={label} hideLabel size="sm" value={String(value)} options={options.map((option) => ({ ...option, value: String(option.value) }))}
        onChange={({ target }) => onCommit(options.find((option) => String(option.value) === target.value)?.value ?? target.value)}
      />
    );
    case 'color': return <ColorField label={label} value={typeof value === 'string' ? value : '#ffffff'} onPreview={onPreview} onCommit={onCommit} />;
    case 'wheel': {
      const [red = 0, green = 0, blue = 0] = numbers(value, usual);
      // Copies the triple into a new array, so what is stored isn't the array that the wheel
      // handed over.
      const shift = (next: ColorShift) => [...next];
      return (
        <ColorWheel
          label={label} size={88} value={[red, green, blue]}
          onPreview={(next) => onPreview?.(next && shift(next))} onCommit={(next) => onCommit(shift(next))}
        />
      );
    }
    // Channel and roundness are decided apart: an id that begins with 'luma' or 'sat' gets the
    // 'hue' channel, but only one that begins with 'hue' has its two ends joined.
    case 'curve': return isSound ? <FilterCurve {...props} /> : (
      <CurveEditor
        label={label} width={200} height={130} channel={channelOf(id)} isRound={id.startsWith('hue')} value={numbers(value, usual)}
        onPreview={(next) => onPreview?.(next && [...next])} onCommit={(next) => onCommit([...next])}
      />
    );
    case 'text': case 'font': return <Control<{ value: string }> row={{ control: 'text', field: 'value', label }} {...text} />;
    case 'file': return (
      <Control<{ value: string }> row={{ control: 'path', field: 'value', label, browse: { kind: 'file', title: label, filters: [filesFor(isSound)] } }} {...text} />
    );
  }
}

/**
 * Rows of a form for parameters without keyframes, such as a transition's. Each change is a step of its own; `edit` stores a
 * value under the parameter's id.
 */
export const paramRows = (
  params: readonly ParamDef[], stored: Readonly<Record<string, StoredParam>>, isSound: boolean, edit: (id: string, value: ParamValue) => ProjectEdit,
) => params.map((param) => ({
  label: param.name,
  // The stored value is worked out at each drawing. Only null or undefined falls back to the
  // default, so a stored 0 or false stays.
  draw: () => (
    <div className="form__control is-slider">
      <ParamControl
        param={param} value={evalParam(stored[param.id]) ?? param.default} isSound={isSound}
        {...followed(param.name, (value: ParamValue) => edit(param.id, value))}
      />
    </div>
  ),
}));
