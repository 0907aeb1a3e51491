import { useRef, useState } from 'react';
import type { ChangeEvent, FocusEvent, MouseEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { TextRoom } from '../../model/simple/titles/simpleText';
import { clipById } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { getText, isSampleText, roomOf, setWords } from '../../model/simple/titles/simpleText';
import { endSteps, isFocusReturning, TextArea } from '../../ui';
import { TEXT_FIELD_ID } from '../editing/commands';
import { simpleStore } from '../store/simpleStore';
import { liveEdit, livePicture } from './clipEdits';

/** Milliseconds without a key after which typed text goes into the project. */
const PAUSE = 350;

interface WordsFieldProps {
  project: Project;
  clip: Clip;
  text: string;
  size: number;
}

/** Whoever has written so many lines knows how to begin one, and a list is as large as its lines allow. */
const LIST = 4;

/** Of its full size, what long words may leave of a title before somebody is told how to have larger letters. */
const SMALL = 0.75;

/**
 * A title's words. The picture shows what is typed at once; a pause or whatever is done next makes a step of it. Long words
 * make the title smaller, so that it stays within the frame.
 */
export function WordsField({ project, clip, text, size }: WordsFieldProps) {
  /** Of the title when somebody came to type. Absent for one that ran out of the frame: it was meant to. */
  const [room, setRoom] = useState<TextRoom>();
  const [typed, setTyped] = useState<string | null>(null);
  const letGo = useRef<() => void>(undefined);
  /** What the title said when somebody came to type, and how many steps of the film their words have made since. */
  const begun = useRef({ words: text, steps: 0 });
  const isPointedAt = useRef(false);
  const reword = (draft: Clip, words: string, film: Project) => setWords(film, draft, words, room);
  const { onPreview } = livePicture(clip, t('Edit text'), reword);
  // Whoever has typed may be elsewhere in the film by now, and stays there.
  const { onCommit } = liveEdit(clip, t('Edit text'), reword);
  const begin = ({ target }: FocusEvent<HTMLTextAreaElement>) => {
    setRoom(roomOf(project, clip));
    if (!isFocusReturning()) begun.current = { words: target.value, steps: 0 };
    // Whoever looks something up in another window goes on typing, and whoever points at a letter mends it and keeps the others.
    if (!isFocusReturning() && !isPointedAt.current) target.select();
    isPointedAt.current = false;
  };
  /** A sample stays selected under a click, so that the first letter takes its place. */
  const press = (event: MouseEvent<HTMLTextAreaElement>) => {
    if (event.button !== 0 || !isSampleText(event.currentTarget.value)) return;
    event.preventDefault();
    event.currentTarget.focus();
    event.currentTarget.select();
  };
  const type = (words: string) => {
    letGo.current?.();
    setTyped(words);
    onPreview(words);
    const commit = () => {
      end();
      setTyped(null);
      begun.current.steps++;
      onCommit(words);
    };
    const timer = setTimeout(commit, PAUSE);
    const free = simpleStore.holdEdit(commit);
    const end = letGo.current = () => {
      clearTimeout(timer);
      free();
    };
  };
  /** Once all typing is taken back, so are its steps: the next undo is of what was done before, such as adding the title. */
  const takeBack = () => {
    letGo.current?.();
    setTyped(null);
    onPreview(null);
    endSteps();
    const isBack = () => {
      const { project: film } = simpleStore.get();
      const title = film && clipById(seqOf(film), clip.id);
      return !title || getText(film, title)?.text === begun.current.words;
    };
    for (; begun.current.steps > 0 && !isBack(); begun.current.steps--) simpleStore.undo();
  };
  const change = ({ target, nativeEvent }: ChangeEvent<HTMLTextAreaElement>) => {
    const isUndo = (nativeEvent as InputEvent).inputType === 'historyUndo';
    if (isUndo && target.value === begun.current.words) takeBack();
    else type(target.value);
  };
  const isSmall = text.split('\n').length < LIST && size < SMALL * (roomOf(project, clip)?.fullSize ?? 0);
  return (
    <TextArea
      id={TEXT_FIELD_ID} label={t('Text')} dir="auto" value={typed ?? text}
      hint={isSmall ? t('Enter begins a new line, which makes the letters larger again.') : undefined}
      onPointerDown={({ currentTarget }) => { isPointedAt.current = document.activeElement !== currentTarget; }}
      onMouseDown={press} onFocus={begin}
      onChange={change} onBlur={() => simpleStore.applyPendingEdits()}
    />
  );
}
