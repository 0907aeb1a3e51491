/*
 * Draws four collapsible sections of a title's settings: shared text styles, pinning to the frame,
 * intro and outro times, and roll or crawl. Current values come in as props, and each change goes
 * out as a named edit through `mutate` or, for sliders, `followed`. Styles and pins belong to a
 * layer and use `layerEdit`; times and roll belong to the whole title and use `titleEdit`. Edits
 * change the object handed to their callback, not the props.
 */
import { memo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer, Responsive, RollSettings } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { applyTextStyle, saveTextStyle } from '../../../model/titles/textStyles';
import { noteLength } from '../../../model/titles/titleMoment';
import { Button, Checkbox, Section, SelectField, SliderRow } from '../../../ui';
import { editedTitleClip } from '../../core/commands/subjects';
import { activeSequence, followed, mutate } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { Row } from './controls';
import type { LayerPlace } from './layerEdits';
import { layerEdit, titleEdit } from './layerEdits';

interface LayerProps {
  place: LayerPlace;
}

/** Looks that layers share through the project. */
export const StylesSection = memo(({ styleId = '', place }: LayerProps & Pick<GraphicLayer, 'styleId'>) => {
  const styles = useApp(({ project }) => project.textStyles);
  const choose = (chosen: string) => mutate(t('Apply Text Style'), layerEdit(place, (now, _, project) => {
    // Taking the style away deletes only the link to it. The look that the layer holds itself
    // isn't touched here.
    if (chosen) applyTextStyle(project, now, chosen);
    else delete now.styleId;
  }));
  const options = [{ value: '', label: t('None') }, ...Object.values(styles).map(({ id, name }) => ({ value: id, label: name }))];
  // A `styleId` without an entry among the project's styles isn't passed to the select, which
  // would otherwise have a value that none of its options carries.
  return (
    <Section title={t('Styles')} defaultOpen={false}>
      <SelectField
        label={t('Master text style')} hideLabel size="sm" options={options} value={styles[styleId] ? styleId : ''}
        onChange={({ target }) => choose(target.value)}
      />
      <Button
        size="sm" className="gfx-button"
        onClick={() => mutate(t('Create Master Text Style'), layerEdit(place, (now, _, project) => { saveTextStyle(project, now, t('{name} Style', { name: now.name })); }))}
      >
        {t('Create Master Text Style…')}
      </Button>
    </Section>
  );
});

/**
 * `as const` keeps the field names literal, so that they can index `responsive` and serve as keys
 * of a `Partial<Responsive>`.
 */
const SIDES = [
  { field: 'pinTop', label: t('Top') }, { field: 'pinBottom', label: t('Bottom') }, { field: 'pinLeft', label: t('Left') }, { field: 'pinRight', label: t('Right') },
] as const;

/** Which sides keep their distance when the title is shown in a frame of another shape. */
export const PinSection = memo(({ responsive, place }: LayerProps & Pick<GraphicLayer, 'responsive'>) => {
  // Merges only the given keys. Going from the video frame to none therefore leaves `pinTop` and
  // the other sides as they were: their buttons are disabled but still look pressed, and have the
  // same state when the frame is chosen again.
  const change = (label: string, part: Partial<Responsive>) => mutate(label, layerEdit(place, (now) => { Object.assign(now.responsive, part); }));
  // The parent entry is listed only while it is the stored value, so that the select can show it.
  // Being disabled it can't be picked, and it drops out once another value is chosen.
  const options = [
    { value: 'none', label: t('None') }, { value: 'frame', label: t('Video frame') },
    // Stored by older versions; without an effect.
    ...responsive.pinTo === 'parent' ? [{ value: 'parent', label: t('Parent layer'), disabled: true }] : [],
  ];
  // The sides can be switched for the frame only; with none or parent their buttons are disabled.
  const isPinned = responsive.pinTo === 'frame';
  return (
    <Section title={t('Responsive Design — Position')} defaultOpen={false}>
      <Row label={t('Pin to')}>
        <SelectField
          label={t('Pin to')} hideLabel size="sm" className="gfx-grow" options={options} value={responsive.pinTo}
          onChange={({ target }) => change(t('Pin To'), { pinTo: target.value as Responsive['pinTo'] })}
        />
      </Row>
      <div className="gfx-tools is-sides">
        {SIDES.map(({ field, label }) => (
          <Button key={field} variant="ghost" size="sm" disabled={!isPinned} pressed={responsive[field]} onClick={() => change(t('Pin'), { [field]: !responsive[field] })}>
            {label}
          </Button>
        ))}
      </div>
    </Section>
  );
});

interface FramesProps {
  label: string;
  /** Of the step, where it isn't written like the label. */
  undo?: string;
  value: number;
  /**
   * The upper end of the slider, which starts at 0: 200 for intro and outro, 300 for the times of
   * a roll.
   */
  max: number;
  /**
   * Gets whole frames. It has to change the graphic it is given, which is the one being edited,
   * and not the one last drawn.
   */
  edit: (graphic: Graphic, frames: number, project: Project) => void;
  graphicId: string;
}

/**
 * Rounds whatever the slider hands over before it reaches `edit`: 12.4 is stored as 12 and 12.6 as
 * 13.
 */
const Frames = ({ label, undo = label, value, max, edit, graphicId }: FramesProps) => (
  <Row label={label}>
    <SliderRow
      hideLabel label={label} min={0} max={max} reset={0} field={{ precision: 0, unit: t(' fr') }} value={value}
      {...followed(undo, (frames: number) => titleEdit(graphicId, (graphic, project) => { edit(graphic, Math.round(frames), project); }))}
    />
  </Row>
);

/**
 * Shared by both durations. `noteLength` runs first, while the graphic still has its old times;
 * the new ones are written after it.
 */
function changeTime(project: Project, graphic: Graphic, change: Partial<Graphic['responsiveTime']>): void {
  // The clip isn't looked up by the graphic but is the title clip being edited, so the two have to
  // belong together. Without such a clip the duration is still changed, only no length is noted.
  const clip = editedTitleClip();
  // The assertion relies on a sequence being active whenever a title clip is being edited.
  if (clip) noteLength(project, graphic, clip, activeSequence()!.settings.timebase);
  Object.assign(graphic.responsiveTime, change);
}

/** How long a title takes to come and go, however long its clip is. */
export const TimeSection = memo(({ graphicId, responsiveTime }: { graphicId: string } & Pick<Graphic, 'responsiveTime'>) => {
  // Each slider passes its own key alone, so moving the intro leaves the outro as it was.
  return (
    <Section title={t('Responsive Design — Time')} defaultOpen={false}>
      <Frames
        graphicId={graphicId} label={t('Intro duration')} undo={t('Intro Duration')} max={200} value={responsiveTime.introDuration}
        edit={(graphic, introDuration, project) => changeTime(project, graphic, { introDuration })}
      />
      <Frames
        graphicId={graphicId} label={t('Outro duration')} undo={t('Outro Duration')} max={200} value={responsiveTime.outroDuration}
        edit={(graphic, outroDuration, project) => changeTime(project, graphic, { outroDuration })}
      />
    </Section>
  );
});

/**
 * The select's answer is cast to `RollSettings['mode']`, so the compiler won't notice a value here
 * that isn't a mode.
 */
const ROLL_MODES = [
  { value: 'none', label: t('Off') }, { value: 'roll', label: t('Roll{credits}', { credits: null }) }, { value: 'crawl-left', label: t('Crawl Left') }, { value: 'crawl-right', label: t('Crawl Right') },
];
/**
 * Each field has to be a number in `RollSettings`, since the sliders read and write it directly.
 * Their steps are named by the label, as no `undo` is passed.
 */
const ROLL_TIMES = [
  { field: 'preroll', label: t('Preroll') }, { field: 'postroll', label: t('Postroll') }, { field: 'easeIn', label: t('Ease In') }, { field: 'easeOut', label: t('Ease Out') },
] as const;

/** Lets the whole title move through the frame. */
export const RollSection = memo(({ graphicId, roll }: { graphicId: string } & Pick<Graphic, 'roll'>) => {
  // Only the given keys change: turning the roll off keeps its times and offscreen settings, which
  // are there again when a mode is chosen.
  const change = (label: string, part: Partial<RollSettings>) => mutate(label, titleEdit(graphicId, (graphic) => { Object.assign(graphic.roll, part); }));
  return (
    <Section title={t('Roll / Crawl')} defaultOpen={false}>
      <Row label={t('Roll mode')}>
        <SelectField
          label={t('Roll mode')} hideLabel size="sm" className="gfx-grow" options={ROLL_MODES} value={roll.mode}
          onChange={({ target }) => change(t('Roll Mode'), { mode: target.value as RollSettings['mode'] })}
        />
      </Row>
      <div className="gfx-tick">
        <Checkbox label={t('Start Offscreen')} checked={roll.startOffscreen} onChange={(startOffscreen) => change(t('Start Offscreen'), { startOffscreen })} />
        <Checkbox label={t('End Offscreen')} checked={roll.endOffscreen} onChange={(endOffscreen) => change(t('End Offscreen'), { endOffscreen })} />
      </div>
      {ROLL_TIMES.map(({ field, label }) => (
        <Frames key={field} graphicId={graphicId} label={label} max={300} value={roll[field]} edit={(graphic, frames) => { graphic.roll[field] = frames; }} />
      ))}
    </Section>
  );
});
