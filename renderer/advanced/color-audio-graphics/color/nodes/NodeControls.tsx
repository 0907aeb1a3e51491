/*
 * Draws the controls of one node and writes their changes back to the clip's grade. NodeControls
 * puts the clip, grade and node into a context, and the sliders, switches and window selector read
 * it through useNodeValue, which joins the node's id and the parameter into the key the value is
 * stored under. Ranges and defaults come from GRADE_PARAMS. A change goes through nodeGradeEdit,
 * which finds the grade anew when the edit runs instead of writing to the one drawn here.
 */
import { createContext, useContext } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { GradeParam } from '../../../../../src/core/catalogue/gradeParams';
import { GRADE_PARAMS, nodeParamKey } from '../../../../../src/core/catalogue/gradeParams';
import type { GradeNode } from '../../../../../src/core/catalogue/nodeGraph';
import type { Clip } from '../../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../../src/core/model/effects';
import { evalNumberParam } from '../../../../../src/core/model/keyframes';
import { writeParam } from '../../../../model/attributes/writeParam';
import { Checkbox, Section, SelectField, SliderRow } from '../../../../ui';
import { followed } from '../../../core/store/edits';
import { NamedRow } from '../settings';
import { useGradeTime } from '../shownGrade';
import { nodeGradeEdit } from './nodeEdits';

interface ShownNode {
  clip: Clip;
  grade: EffectInstance;
  node: GradeNode;
}

/**
 * Null outside NodeControls. useNodeValue takes the value for granted, so a control rendered
 * without the provider throws.
 */
const Shown = createContext<ShownNode | null>(null);

/**
 * A parameter missing from GRADE_PARAMS would give undefined here, and the callers, which read its
 * fields at once, would throw.
 */
const definitionOf = (param: GradeParam) => GRADE_PARAMS.find(({ id }) => id === param)!;

/** A value of the selected node at the playhead, as its control wants it. */
function useNodeValue(param: GradeParam) {
  const { clip, grade, node } = useContext(Shown)!;
  const key = nodeParamKey(node.id, param);
  const stored = grade.params[key];
  const time = useGradeTime(clip, stored);
  // The spread adds the handlers, onCommit among them. They write to the grade handed to the edit,
  // at the playhead's time within the clip, and not to the grade this render has read.
  return {
    value: evalNumberParam(stored, time, definitionOf(param).default),
    ...followed(t('Color Nodes: {name}', { name: node.name }), (value: number) =>
      nodeGradeEdit(clip.id, (now, at) => writeParam(now, key, value, at))),
  };
}

interface NodeSliderProps {
  param: GradeParam;
  label: string;
  unit?: string;
}

function NodeSlider({ param, label, unit }: NodeSliderProps) {
  const { min, max, step, default: reset } = definitionOf(param);
  // A range that reaches below zero sets center, except for wX and wY. Steps under 1 show two
  // decimals and larger ones a single decimal.
  return (
    <SliderRow
      label={label} min={min} max={max} reset={reset} step={step} center={min < 0 && param !== 'wX' && param !== 'wY'}
      field={{ precision: step < 1 ? 2 : 1, unit, width: 58 }} {...useNodeValue(param)}
    />
  );
}

function NodeSwitch({ param, label }: { param: GradeParam; label: string }) {
  const { value, onCommit } = useNodeValue(param);
  // Switches are stored as numbers: ticking writes 1 and clearing writes 0. Reading splits at 0.5,
  // so a value of 0.4 shows as off.
  return <Checkbox label={label} checked={value > 0.5} onChange={(isOn) => onCommit(Number(isOn))} />;
}

/**
 * The values are strings so that they can be matched with the select's value; WindowShape turns
 * the chosen one back into a number.
 */
const WINDOWS = [{ value: '0', label: t('No window') }, { value: '1', label: t('Circle') }, { value: '2', label: t('Linear gradient') }];

function WindowShape() {
  // The stored number is rounded before it is matched with an option, so 1.4 still shows as Circle
  // instead of matching nothing.
  const { value, onCommit } = useNodeValue('wShape');
  const label = t('Window shape');
  return (
    <NamedRow label={label}>
      <SelectField label={label} hideLabel size="sm" options={WINDOWS} value={String(Math.round(value))} onChange={({ target }) => onCommit(Number(target.value))} />
    </NamedRow>
  );
}

/**
 * The first entry of each pair is part of a parameter id: 'lift' and 'R' make liftR, and three
 * tones by three channels make nine sliders. Without the const assertion the parts would be plain
 * strings, and the joined id would no longer fit GradeParam.
 */
const TONES = [['lift', t('Lift{color}', { color: null })], ['gamma', t('Gamma')], ['gain', t('Gain')]] as const;
const CHANNELS = [['R', t('Red')], ['G', t('Green')], ['B', t('Blue')]] as const;

const ToneSliders = () => TONES.map(([tone, name]) => (
  <div key={tone} role="group" aria-label={name}>
    <div className="grade-heading"><h4 className="mv-label">{name}</h4></div>
    {CHANNELS.map(([channel, label]) => <NodeSlider key={channel} param={`${tone}${channel}`} label={label} />)}
  </div>
));

/** What one node does to colours, to which of them, and where. */
export function NodeControls({ clip, grade, node }: ShownNode) {
  // Only decides whether a section starts open: a wShape of 1 or 2 opens Window, 0 leaves it
  // folded. The panel keys NodeControls by node id, so this starting state is taken afresh when
  // another node is selected.
  const isAtWork = (param: GradeParam) => evalNumberParam(grade.params[nodeParamKey(node.id, param)]) > 0.5;
  return (
    <Shown.Provider value={{ clip, grade, node }}>
      <Section title={t('Grade')}>
        <NodeSlider param="exposure" label={t('Exposure')} />
        <NodeSlider param="contrast" label={t('Contrast')} />
        <NodeSlider param="pivot" label={t('Pivot')} />
        <NodeSlider param="saturation" label={t('Saturation')} />
        <NodeSlider param="temperature" label={t('Temperature')} />
        <NodeSlider param="tint" label={t('Tint')} />
      </Section>
      <Section title={t('Lift, gamma, gain')}><ToneSliders /></Section>
      <Section title={t('Qualifier')} defaultOpen={isAtWork('qOn')}>
        <NodeSwitch param="qOn" label={t('Limit to a colour and brightness')} />
        <NodeSlider param="qHue" label={t('Hue')} unit="°" />
        <NodeSlider param="qWidth" label={t('Hue width')} unit="°" />
        <NodeSlider param="qSatMin" label={t('Min saturation')} />
        <NodeSlider param="qLumMin" label={t('Min luma')} />
        <NodeSlider param="qLumMax" label={t('Max luma')} />
        <NodeSlider param="qSoft" label={t('Softness')} />
      </Section>
      <Section title={t('Window')} defaultOpen={isAtWork('wShape')}>
        <WindowShape />
        <NodeSlider param="wX" label={t('Centre X')} />
        <NodeSlider param="wY" label={t('Centre Y')} />
        <NodeSlider param="wRx" label={t('Width')} />
        <NodeSlider param="wRy" label={t('Height')} />
        <NodeSlider param="wAngle" label={t('Angle')} unit="°" />
        <NodeSlider param="wSoft" label={t('Softness')} />
        <NodeSwitch param="wInvert" label={t('Invert')} />
      </Section>
      <div className="nodes-mix"><NodeSlider param="mix" label={t('Key mix')} unit="%" /></div>
    </Shown.Provider>
  );
}
