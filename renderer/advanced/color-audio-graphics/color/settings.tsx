/*
 * Binds general controls to the settings of the shown grade, each by a param id. Name, range and
 * step come from `gradeParam`; the value and the callbacks that preview or commit a change come
 * from `useSetting`, so callers pass no values down. Sections and eyedropper buttons also need the
 * target from `useShownGrade`, and without one a reset or an arming click does nothing. What is
 * folded is kept outside React, for as long as the module is loaded.
 */
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { GradeSection as SectionId } from '../../../../src/core/color/gradeSections';
import { ruzudodSectionParams } from '../../../../src/core/color/gradeSections';
import { Button, Checkbox, classes, EditorIcon, Section, SelectField, Slider, SliderRow } from '../../../ui';
import type { CurveEditorProps } from '../../controls';
import { ColorWheel, CurveEditor } from '../../controls';
import { useApp } from '../../core/store/useApp';
import { cancelPicker } from '../../core/store/windows';
import { gradeParam } from './gradeValue';
import type { Eyedropper } from './picks/eyedroppers';
import { armEyedropper } from './picks/eyedroppers';
import { resetSettings } from './received';
import { useSetting, useShownGrade } from './shownGrade';
import { updateRuzudod } from './target';

/** Controls of a grade's settings, by the ids of these. */

interface SettingProps {
  id: string;
  /** In place of the setting's own name. */
  label?: string;
}

interface SliderSettingProps extends SettingProps {
  step?: number;
  unit?: string;
}

/**
 * A `step` passed as undefined takes the default too, so `SliderSetting` can hand on its optional
 * prop as it is.
 */
const sliderRange = (id: string, step = gradeParam(id).step) => {
  const { min = 0, max = 100, default: usual } = gradeParam(id);
  // A range that starts below zero, such as -100 to 100, is marked as centred; one from 0 to 100
  // isn't. Resetting goes to the catalogue's default.
  return { min, max, step, reset: Number(usual), center: min < 0 };
};

export function SliderSetting({ id, label = gradeParam(id).name, step, unit }: SliderSettingProps) {
  const range = sliderRange(id, step);
  // A step below 1, such as 0.05, shows two decimals; a step of 1 or more, or none, shows one.
  return <SliderRow label={label} {...range} field={{ precision: (range.step ?? 1) < 1 ? 2 : 1, unit, width: 58 }} {...useSetting<number>(id)} />;
}

export const SliderSettings = ({ ids }: { ids: readonly string[] }) => ids.map((id) => <SliderSetting key={id} id={id} />);

export function SwitchSetting({ id, label = gradeParam(id).name }: SettingProps) {
  // A checkbox has nothing between off and on, so it commits at once and has no preview.
  const { value, onCommit } = useSetting<boolean>(id);
  return <Checkbox label={label} checked={value} onChange={onCommit} />;
}

interface SelectSettingProps extends SettingProps {
  options?: readonly { value: string; label: string }[];
  /** The name stands before the list. */
  named?: boolean;
}

export function SelectSetting({ id, label = gradeParam(id).name, options = [], named }: SelectSettingProps) {
  const { value, onCommit } = useSetting<string>(id);
  // The label is passed although it is hidden, so the list still has a name; `named` puts it
  // visibly in front as well.
  const select = <SelectField label={label} hideLabel size="sm" options={options} value={value} onChange={({ target }) => onCommit(target.value)} />;
  return named ? <NamedRow label={label}>{select}</NamedRow> : select;
}

/** A name and a control that takes the rest of the row. */
export const NamedRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="grade-row"><span className="mv-row__name">{label}</span>{children}</div>
);

/** A wheel; with `lumaId`, a slider below it makes its tones brighter or darker. */
export function WheelSetting({ id, label = gradeParam(id).name, size, lumaId }: SettingProps & { size: number; lumaId?: string }) {
  const { value, onPreview, onCommit } = useSetting<number[]>(id);
  // A channel that the stored array lacks counts as 0.
  const [red = 0, green = 0, blue = 0] = value;
  return (
    <div className="grade-wheel">
      <ColorWheel label={label} size={size} value={[red, green, blue]} onPreview={(next) => onPreview(next && [...next])} onCommit={(next) => onCommit([...next])} />
      {lumaId !== undefined && <LumaSlider id={lumaId} label={t('{item} luma', { item: label })} />}
    </div>
  );
}

/**
 * The wheel's own label goes into the name, as several of these sliders can stand in one panel.
 */
const LumaSlider = ({ id, label }: Required<SettingProps>) => <Slider label={label} {...sliderRange(id)} {...useSetting<number>(id)} />;

export function CurveSetting({ id, label = gradeParam(id).name, channel, height }: SettingProps & Pick<CurveEditorProps, 'channel' | 'height'>) {
  const { value, onPreview, onCommit } = useSetting<number[]>(id);
  // The id alone decides: one that starts with `hue` gets the round editor and its own class, so a
  // new curve's id has to be chosen with this in mind.
  const isByHue = id.startsWith('hue');
  return (
    <div className={classes(isByHue && 'grade-by-hue')}>
      <CurveEditor
        label={label} width={150} height={height} channel={channel} isRound={isByHue} value={value}
        onPreview={(next) => onPreview(next && [...next])} onCommit={(next) => onCommit([...next])}
      />
    </div>
  );
}

/** Arms an eyedropper; pressed again, it puts it away. */
export function EyedropperButton({ dropper, tip, label, children }: { dropper: Eyedropper; tip: string; label?: string; children: ReactNode }) {
  const { target } = useShownGrade();
  // The mode is compared too, as the three key droppers share the id `hsl-key`. For droppers
  // without a mode, both sides are undefined and the id decides.
  const isArmed = useApp(({ picker }) => picker?.id === dropper.id && picker.mode === dropper.mode);
  return (
    <Button
      variant="ghost" size="sm" pressed={isArmed} tip={tip} aria-label={label}
      onClick={() => {
        // Being armed is checked first, so a waiting picker can be put away even when there is no
        // target.
        if (isArmed) cancelPicker();
        else if (target) armEyedropper(dropper, target);
      }}
    >
      {children}
    </Button>
  );
}

export const EyedropperIcon = () => <EditorIcon name="eyedropper" size={12} />;

/** Small capitals over what belongs together, with what is done to all of it at the end. */
export const Heading = ({ children, actions }: { children: string; actions?: ReactNode }) => (
  <div className="grade-heading"><h4 className="mv-label">{children}</h4>{actions}</div>
);

interface GradeSectionProps {
  section: SectionId;
  title: string;
  /** The setting that switches the section on. */
  switchId: string;
  undo?: string;
  defaultOpen?: boolean;
  children: ReactNode;
}

/** Which sections somebody has opened or folded. They stay so behind other tabs, and while nothing is selected. */
const folds = new Map<SectionId, boolean>();

export function GradeSection({ section, title, switchId, undo, defaultOpen = false, children }: GradeSectionProps) {
  const { target } = useShownGrade();
  const { value, onCommit } = useSetting<boolean>(switchId, undo);
  const reset = () => {
    // Resets the params that belong to this section and leaves the rest of the grade alone. A
    // section without a list of params resets nothing.
    if (target) updateRuzudod(target, t('Reset {section}', { section }), (grade) => resetSettings(grade, ruzudodSectionParams(section) ?? []));
  };
  // `??` lets a stored `false` win, so a section that somebody folded stays folded even where
  // `defaultOpen` is true. Writing to the map causes no render; it is read again when the section
  // is next mounted.
  return (
    <Section
      title={title} defaultOpen={folds.get(section) ?? defaultOpen} onFold={(open) => folds.set(section, open)}
      enabled={value} onEnable={onCommit} onReset={reset}
    >
      {children}
    </Section>
  );
}
