import { useRef, useState } from 'react';
import type { FocusEvent, MouseEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { TextRoom } from '../../model/simple/titles/simpleText';
import { isSampleText, roomOf, setWords } from '../../model/simple/titles/simpleText';
import { isFocusReturning, TextArea } from '../../ui';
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
  const isPointedAt = useRef(false);
  const change = (draft: Clip, words: string, film: Project) => setWords(film, draft, words, room);
  const { onPreview } = livePicture(clip, t('Edit text'), change);
  // Whoever has typed may be elsewhere in the film by now, and stays there.
  const { onCommit } = liveEdit(clip, t('Edit text'), change);
  const begin = ({ target }: FocusEvent<HTMLTextAreaElement>) => {
    setRoom(roomOf(project, clip));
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
      onCommit(words);
    };
    const timer = setTimeout(commit, PAUSE);
    const free = simpleStore.holdEdit(commit);
    const end = letGo.current = () => {
      clearTimeout(timer);
      free();
    };
  };
  const isSmall = text.split('\n').length < LIST && size < SMALL * (roomOf(project, clip)?.fullSize ?? 0);
  return (
    <TextArea
      id={TEXT_FIELD_ID} label={t('Text')} dir="auto" value={typed ?? text}
      hint={isSmall ? t('Enter begins a new line, which makes the letters larger again.') : undefined}
      onPointerDown={({ currentTarget }) => { isPointedAt.current = document.activeElement !== currentTarget; }}
      onMouseDown={press} onFocus={begin}
      onChange={({ target }) => type(target.value)} onBlur={() => simpleStore.applyPendingEdits()}
    />
  );
}
