/*
 * Shows the captions of a track as a virtual table whose rows edit time and words in place. A
 * search narrows the captions, the measured width of each text gives the row tops, and the list
 * draws its rows from these. Edits leave through editCaptionTrack and come back as props, so a row
 * keeps no copy of its caption. The selection is a list of ids in the store whose order matters:
 * the first is where a Shift click starts from, the last is scrolled into view.
 */
import { memo, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { CSSProperties, MouseEvent, RefObject } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionCue, CaptionTrack } from '../../../../src/core/model/captions';
import type { SequenceSettings } from '../../../../src/core/model/sequence';
import { spokenText } from '../../../model/captions/spokenText';
import type { VirtualListHandle } from '../../../ui';
import { Button, classes, EditorIcon, EmptyState, TextArea, useElementSize, useStore, VirtualList } from '../../../ui';
import { TimecodeField } from '../../controls';
import { typedCaption } from '../../core/commands/typeCaption';
import { selectCues } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import { moveCues, nudgeCue, setCueText, toggleWords } from '../../interchange/captions/cueEdits';
import { splitCaption } from '../../interchange/captions/splitCaption';
import { editCaptionTrack } from './captionEdits';

interface CueRowProps {
  cue: CaptionCue;
  trackId: string;
  isSelected: boolean;
  settings: SequenceSettings;
  /** All that the table shows. */
  shown: RefObject<readonly CaptionCue[]>;
  /** In which the words are shown. */
  lines: number;
}

/**
 * Selects a caption. With Ctrl it joins those that are selected, or leaves them; with Shift all from the first of them to it are.
 * They get another time together.
 */
function select(id: string, { ctrlKey, metaKey, shiftKey, target }: MouseEvent, shown: readonly CaptionCue[]): void {
  const { cueIds } = getState().selection;
  // A press in an input of a selected caption keeps the selection, so that a time typed there can
  // move all of them. The words are in a textarea, which is no HTMLInputElement: a click there
  // still selects.
  if (target instanceof HTMLInputElement && cueIds.includes(id)) return;
  // Places among the captions shown, not in the track. With nothing selected, or the first one
  // hidden by a search, from is -1, and Shift then counts for nothing.
  const [from, to] = [cueIds[0], id].map((end) => shown.findIndex((cue) => cue.id === end)) as [number, number];
  if (shiftKey && from >= 0) {
    const ids = shown.slice(Math.min(from, to), Math.max(from, to) + 1).map((cue) => cue.id);
    // Keeps the starting caption in front: from row 4 to row 2 the ids are 4, 3, 2, so the next
    // Shift click starts from row 4 again.
    selectCues(...from <= to ? ids : ids.reverse());
  } else if (!ctrlKey && !metaKey) {
    if (cueIds.length !== 1 || cueIds[0] !== id) selectCues(id);
  } else selectCues(...cueIds.includes(id) ? cueIds.filter((other) => other !== id) : [...cueIds, id]);
}

/**
 * The captions come as a ref, which stays the same object, so memo can skip a row whose own props
 * are unchanged though the list around it is another.
 */
const CueRow = memo(({ cue: { id, start, duration, text, words }, trackId, isSelected, settings, shown, lines }: CueRowProps) => {
  const field = useRef<HTMLTextAreaElement>(null);
  const isTyped = useStore(typedCaption, ({ cueId }) => cueId === id);
  // Takes the focus once when this caption is the one to be typed. Its text is selected, so the
  // first key replaces it; the id is cleared, or a row mounted again while scrolling would take
  // the focus back.
  useEffect(() => {
    if (!isTyped) return;
    field.current?.focus();
    field.current?.select();
    typedCaption.set({ cueId: null });
  }, [isTyped]);
  const time = { rate: settings.timebase, format: settings.displayFormat, width: 84 };
  // All selected captions move by the distance that this one does: from 200 to 150 is -50 for
  // each. One outside the selection goes alone.
  const moveTo = (value: number) => editCaptionTrack(t('Caption Timing'), (track) => {
    const { cueIds } = getState().selection;
    moveCues(track, cueIds.includes(id) ? cueIds : [id], value - start);
  });
  // The right button doesn't select on pointer down, so it is done here; a caption that is already
  // selected keeps the others with it.
  const openMenu = (event: MouseEvent) => {
    if (!isSelected) selectCues(id);
    openContextMenu('caption-cue', event, { cueId: id, trackId, frame: getState().playhead });
  };
  return (
    <div
      className={classes('captions-cue', isSelected && 'is-selected')} style={{ '--lines': lines } as CSSProperties} role="row" aria-selected={isSelected}
      onPointerDown={(event) => { if (event.button === 0) select(id, event, shown.current); }} onContextMenu={openMenu}
    >
      <div role="cell">
        <TimecodeField label={t('In')} value={start} {...time} onCommit={moveTo} />
        <TimecodeField
          label={t('Out')} value={start + duration} {...time}
          onCommit={(value) => editCaptionTrack(t('Caption Timing'), (track) => nudgeCue(track, id, 0, value - start - duration))}
        />
        <span />
        <Button variant="ghost" size="sm" tip={t('Split at playhead')} aria-label={t('Split')} onClick={() => splitCaption(id, getState().playhead)}>
          <EditorIcon name="razor" size={12} /><span>{t('Split')}</span>
        </Button>
        <Button
          variant="ghost" size="sm" tip={t('Karaoke timing')} aria-label={t('Words')} pressed={words !== undefined}
          onClick={() => editCaptionTrack(t('Single-word Captions'), (track) => toggleWords(track, id))}
        >
          <EditorIcon name="text" size={12} /><span>{t('Words')}</span>
        </Button>
        <Button
          variant="ghost" size="sm" className="mv-btn--icon" aria-label={t('Delete')} tip={t('Delete')}
          onClick={() => editCaptionTrack(t('Delete Caption'), (track) => { track.cues = track.cues.filter((cue) => cue.id !== id); })}
        >
          ×
        </Button>
      </div>
      <div role="cell">
        <TextArea
          ref={field} label={t('Caption text')} hideLabel rows={1} dir="auto" spellCheck={false} value={text}
          onChange={({ target: { value } }) => editCaptionTrack(t('Edit Caption'), (track) => setCueText(track, id, value))}
        />
      </div>
    </div>
  );
});

/** Whether a caption holds a text that is searched for, as it stands there or as it is read, without the marks of its file. */
export const holds = ({ text }: CaptionCue, search: string): boolean =>
  [text, spokenText(text)].some((found) => found.toLowerCase().includes(search.toLowerCase()));

/** The captions that hold a text. Whoever corrects a word that was searched for keeps the caption until the search is another. */
function useFound({ id: trackId, cues }: CaptionTrack, search: string): readonly CaptionCue[] {
  const wanted = search.toLowerCase();
  const holdsIt = (cue: CaptionCue) => holds(cue, wanted);
  // Starts with an empty search, so a table that is mounted with one differs from it and gathers
  // its ids at once.
  const [first, setFirst] = useState({ trackId, wanted: '', ids: new Set<string>() });
  // Set while rendering, so React renders again before it draws any rows, and ids of an earlier
  // search or track aren't shown.
  if (first.wanted !== wanted || first.trackId !== trackId) {
    setFirst({ trackId, wanted, ids: new Set(wanted ? cues.filter(holdsIt).map(({ id }) => id) : []) });
  }
  // Joins those found at first with those that hold the text by now: a caption corrected from
  // "walk" to "run" stays, and one that comes to hold "walk" appears.
  return wanted ? cues.filter((cue) => first.ids.has(cue.id) || holdsIt(cue)) : cues;
}

/** Pixels: of a row without its words and of a line of these, as the stylesheet has them, and beside the words in the list. */
const [ROW, LINE, BESIDE] = [27, 17, 30];
/**
 * Nothing is drawn on it: it measures text without a layout of the page.
 */
const pen = new OffscreenCanvas(1, 1).getContext('2d')!;
/** In ems, with a little to spare. */
const widths = new WeakMap<CaptionCue, number>();

/**
 * Known by the object and not by its id, so this relies on an edited caption being a new object.
 * Entries go when their captions do.
 */
function widthOf(cue: CaptionCue): number {
  const known = widths.get(cue);
  if (known !== undefined) return known;
  pen.font = `100px ${getComputedStyle(document.body).fontFamily}`;
  // At 100 pixels an em is 100 wide; dividing by 96 is what leaves the spare: 4800 pixels count as
  // 50 ems, not 48.
  const width = pen.measureText(cue.text).width / 96;
  widths.set(cue, width);
  return width;
}

/** Where the rows of captions begin in a list: those of one line are less high. */
function rowTops(cues: readonly CaptionCue[], listWidth: number): number[] {
  // In ems, as the widths are, with words at 12/13 of the root font size: at 13 pixels a list 390
  // wide has (390 - 30) / 12 = 30.
  const room = (listWidth - BESIDE) / (Number.parseFloat(getComputedStyle(document.documentElement).fontSize) * 12 / 13);
  // One entry more than there are captions: the last is where the list ends, and each row's height
  // is the difference to the next.
  const tops = [0];
  // A row is 27 + 17 = 44 high with one line and 27 + 34 = 61 with two, which is the most it gets.
  for (const cue of cues) tops.push(tops.at(-1)! + ROW + LINE * (cue.text.includes('\n') || widthOf(cue) > room ? 2 : 1));
  return tops;
}

interface CueTableProps {
  track: CaptionTrack;
  search: string;
}

/** The captions of a track in their order, with what they say and when. */
export function CueTable({ track, search }: CueTableProps) {
  const settings = useSequence()!.settings;
  const cueIds = useApp(({ selection }) => selection.cueIds);
  const list = useRef<VirtualListHandle>(null);
  const cues = useFound(track, search);
  const [box, { width }] = useElementSize();
  const tops = useMemo(() => rowTops(cues, width), [cues, width]);
  const shown = useRef(cues);
  // Filled after the rows are committed, so a click is judged by the list that was on the screen.
  useEffect(() => { shown.current = cues; }, [cues]);
  // Reads the newest captions and selection without being a dependency, so typing or searching
  // alone doesn't scroll the list.
  const reveal = useEffectEvent(() => {
    const at = cues.findIndex(({ id }) => id === cueIds.at(-1));
    if (at >= 0) list.current?.reveal(at);
  });
  // Captions are selected on the timeline, too.
  useEffect(() => {
    // Waits for the next frame, and a selection that changes before then cancels it, so quick
    // changes scroll once.
    const drawn = requestAnimationFrame(() => reveal());
    return () => cancelAnimationFrame(drawn);
  }, [cueIds]);
  // Stands below all hooks, since React needs the same ones at each render.
  if (cues.length === 0) return search ? <EmptyState icon="search" title={t('No captions found')} /> : <EmptyState icon="captions" title={t('No captions yet')} />;
  return (
    <div ref={box} className="captions-list">
      <VirtualList handle={list} className="captions-cues" count={cues.length} tops={tops} role="table" aria-label={t('Captions')} aria-rowcount={cues.length}>
        {(index) => {
          const cue = cues[index]!;
          // The lines are worked back from the tops, (61 - 27) / 17 = 2, so a row can't be drawn
          // for another height than the list reserved.
          return (
            <CueRow
              key={cue.id} cue={cue} trackId={track.id} isSelected={cueIds.includes(cue.id)} settings={settings} shown={shown}
              lines={(tops[index + 1]! - tops[index]! - ROW) / LINE}
            />
          );
        }}
      </VirtualList>
    </div>
  );
}
