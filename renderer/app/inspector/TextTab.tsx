import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { squareSize } from '../../model/frameGraph/frameShape';
import { seqOf } from '../../model/simple/lanes';
import { getText, setText } from '../../model/simple/titles/simpleText';
import { paceOf } from '../../model/simple/titles/simpleTitle';
import type { SimpleTextProps } from '../../model/simple/titles/textPresets';
import { ChoiceGroup, FieldRow, Group, Icon, SliderRow, Swatches, ToggleRow } from '../../ui';
import { titleBox } from '../player/drawnTitles';
import type { TabProps } from './clipEdits';
import { editPicture, livePicture } from './clipEdits';
import { FontField } from './FontField';
import { WordsField } from './WordsField';

const COLOURS = ['#FFFFFF', '#F2C94C', '#141C3F', '#FF6B5B', '#000000'];
const ALIGNMENTS = [
  { value: 'left', label: t('Left'), icon: 'align-left' },
  { value: 'center', label: t('Centre'), icon: 'align-center' },
  { value: 'right', label: t('Right'), icon: 'align-right' },
] as const;

/** Where a line's place lies in it, as a share of its width. */
const HELD_AT: Readonly<Record<SimpleTextProps['align'], number>> = { left: 0, center: 0.5, right: 1 };

/** Another alignment for the lines of a title, which itself stays where it is. */
function alignment(project: Project, clip: Clip, align: SimpleTextProps['align']): Partial<SimpleTextProps> {
  const { width, height } = squareSize(seqOf(project).settings);
  const box = titleBox(project, clip, clip.start + Math.floor(clip.duration / 2), width, height);
  const title = getText(project, clip);
  if (!box || !title) return { align };
  const [across] = paceOf(project, clip);
  return { align, x: title.x + (box.w / width) * (HELD_AT[align] - HELD_AT[title.align]) / across };
}

/** The words of a title and how they are written. */
export function TextTab({ project, clip }: TabProps) {
  const title = getText(project, clip);
  if (!title) return null;
  const { text, font, size, color, align, shadow, background } = title;
  const set = (action: string, part: Partial<SimpleTextProps>) =>
    editPicture(clip, action, (draft, all) => setText(all, draft, part));
  return (
    <Group>
      <WordsField project={project} clip={clip} text={text} size={size} />
      <FontField font={font} onChange={(family) => set(t('Font'), { font: family })} />
      <SliderRow
        label={t('Size')} min={16} max={300} reset={96} value={size}
        {...livePicture<number>(clip, t('Text size'), (draft, value, all) => setText(all, draft, { size: value }))}
      />
      <FieldRow label={t('Colour')}>
        <Swatches
          label={t('Colour')} otherLabel={t('Other colour')} colors={COLOURS} value={color}
          {...livePicture<string>(clip, t('Text colour'), (draft, value, all) => setText(all, draft, { color: value }))}
        />
      </FieldRow>
      <FieldRow label={t('Align')}>
        <ChoiceGroup
          label={t('Align')} className="mv-icons" options={ALIGNMENTS} value={align} nameOf={({ label }) => label}
          onChange={(next) => set(t('Align text'), alignment(project, clip, next))}
        >
          {({ icon }) => <Icon name={icon} />}
        </ChoiceGroup>
      </FieldRow>
      <ToggleRow label={t('Shadow')} checked={shadow} onChange={(on) => set(t('Shadow'), { shadow: on })} />
      <ToggleRow
        label={t('Background')} checked={background} onChange={(on) => set(t('Text background'), { background: on })}
      />
      <p className="mv-hint">{t('Drag the text on the picture to move it; drag a corner to make it bigger.')}</p>
    </Group>
  );
}
