import { useRef, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { seqOf } from '../../model/simple/lanes';
import type { SimpleTextProps } from '../../model/simple/titles/textPresets';
import { getText, setText } from '../../model/simple/titles/simpleText';
import { fontStack } from '../../render/overlay/fonts';
import { ChoiceGroup, FieldRow, Group, Icon, SelectField, SliderRow, Swatches, TextArea, ToggleRow } from '../../ui';
import { TEXT_FIELD_ID } from '../editing/commands';
import { titleBox } from '../player/drawnTitles';
import { simpleStore } from '../store/simpleStore';
import type { TabProps } from './clipEdits';
import { editClip, liveEdit } from './clipEdits';
import { useFonts } from './fonts';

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
  const { frameWidth, frameHeight } = seqOf(project).settings;
  const box = titleBox(project, clip, clip.start + Math.floor(clip.duration / 2), frameWidth, frameHeight);
  return { align, ...box && { x: (box.x + box.w * HELD_AT[align]) / frameWidth } };
}

/** Milliseconds without a key after which typed text goes into the project. */
const PAUSE = 350;

/** The title's words. What is typed shows on the picture at once, and becomes a step when a pause or anything else comes. */
function WordsField({ clip, text }: { clip: Clip; text: string }) {
  const [typed, setTyped] = useState<string | null>(null);
  const letGo = useRef<() => void>(undefined);
  const { onPreview, onCommit } = liveEdit<string>(clip, t('Edit text'), (draft, words, project) => setText(project, draft, { text: words }));
  const type = (words: string) => {
    letGo.current?.();
    setTyped(words);
    onPreview(words);
    const commit = () => {
      end();
      setTyped(null);
      onCommit(words);
    };
    const timer = setTimeout(commit, PAUSE);
    const free = simpleStore.holdEdit(commit);
    const end = letGo.current = () => {
      clearTimeout(timer);
      free();
    };
  };
  return (
    <TextArea
      id={TEXT_FIELD_ID} label={t('Text')} dir="auto" value={typed ?? text}
      onFocus={({ target }) => target.select()} onChange={({ target }) => type(target.value)}
    />
  );
}

function FontField({ font, onChange }: { font: string; onChange(font: string): void }) {
  const fonts = useFonts();
  const offered = fonts.includes(font) ? fonts : [font, ...fonts];
  return (
    <FieldRow label={t('Font')}>
      <SelectField
        label={t('Font')} hideLabel value={font} style={{ fontFamily: fontStack(font) }} onChange={({ target }) => onChange(target.value)}
        options={offered.map((family) => ({ value: family, label: family, style: { fontFamily: fontStack(family) } }))}
      />
    </FieldRow>
  );
}

/** The words of a title and how they are written. */
export function TextTab({ project, clip }: TabProps) {
  const title = getText(project, clip);
  if (!title) return null;
  const { text, font, size, color, align, shadow, background } = title;
  const set = (action: string, part: Partial<SimpleTextProps>) =>
    editClip(clip, action, (draft, all) => setText(all, draft, part));
  return (
    <Group>
      <WordsField clip={clip} text={text} />
      <FontField font={font} onChange={(family) => set(t('Font'), { font: family })} />
      <SliderRow
        label={t('Size')} min={16} max={300} reset={96} value={size}
        {...liveEdit<number>(clip, t('Text size'), (draft, value, all) => setText(all, draft, { size: value }))}
      />
      <FieldRow label={t('Colour')}>
        <Swatches
          label={t('Colour')} otherLabel={t('Other colour')} colors={COLOURS} value={color}
          {...liveEdit<string>(clip, t('Text colour'), (draft, value, all) => setText(all, draft, { color: value }))}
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
      <ToggleRow label={t('Background')} checked={background} onChange={(on) => set(t('Text background'), { background: on })} />
      <p className="mv-hint">{t('Drag the text on the picture to move it; drag a corner to make it bigger.')}</p>
    </Group>
  );
}
