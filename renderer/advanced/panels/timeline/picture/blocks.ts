import { getTransition } from '../../../../../src/core/catalogue/transitionRegistry';
import type { Clip } from '../../../../../src/core/model/clip';
import { spokenText } from '../../../../model/captions/spokenText';
import { cameraParts } from '../../../../model/timeline/multicamSound';
import { isThroughEdit } from '../../../../model/timeline/throughEdit';
import type { EditorIconName } from '../../../../ui';
import { CLIP_GAP, NARROWEST, placeOf, spanOf, TRANSITION_HEIGHT } from '../geometry';
import type { Row } from '../rows';
import { clipColor, clipIcon, clipOpacity, clipWords, SILENT } from './clipLook';
import type { LanesView } from './lanesView';
import type { Palette, Tone } from './palette';
import type { Box } from './pixels';

/** A box on a lane. */
export interface Block {
  /** In the picture's pixels. */
  box: Box;
  tone: Tone;
  words: string;
  /** Stands for words that don't fit. */
  brief?: string;
  /** Before the words. */
  icon?: EditorIconName;
  /** Absent for transitions and captions. */
  clip?: Clip;
  /** It goes on where the clip before stops: a dotted line stands for the cut. */
  isGoingOn?: boolean;
}

/** How a row lies in the picture. */
export interface Lane {
  view: LanesView;
  palette: Palette;
  row: Row;
  /** The colour below the boxes. */
  color: string;
  /** The picture's pixels for each of the page, and of the row. */
  ratio: number;
  top: number;
  bottom: number;
}

/** Pixels of lane that are seen above and below a caption. */
const CUE_GAP = 3;

/** Places what is in sight. Of several that would lie within the same pixels, one is drawn. */
function place<Item extends { id: string; start: number; duration: number }>(
  { view, ratio }: Lane, items: readonly Item[], least: number, height: { top: number; bottom: number }, toBlock: (item: Item, box: Box, isSelected: boolean) => Block,
): Block[] {
  const blocks: Block[] = [];
  let covered = 0;
  for (const item of items) {
    const { left, width } = spanOf(view, item, least);
    const isSelected = view.selected.has(item.id);
    const right = Math.round((left + width) * ratio);
    if (right <= 0 || left >= view.width || (right <= covered && !isSelected)) continue;
    covered = right;
    blocks.push(toBlock(item, { left: Math.round(left * ratio), right, ...height }, isSelected));
  }
  return blocks;
}

const between = ({ top, bottom, ratio }: Lane, gap: number): Pick<Box, 'top' | 'bottom'> =>
  ({ top: top + Math.round(gap * ratio), bottom: bottom - Math.round((gap + 1) * ratio) });

/** The boxes that something would fill. */
export const landingsOf = (lane: Lane): Box[] => (lane.view.landing.get(lane.row.track.id) ?? []).map(([from, to]) => {
  const [left, right] = [from, to].map((frame) => Math.round(placeOf(lane.view, frame) * lane.ratio)) as [number, number];
  return { left, right, ...between(lane, CLIP_GAP) };
});

/** A multi-camera clip in parts, one for each time that a camera is seen. Any other block stays whole. */
export function cameraBlocks({ view, ratio }: Lane, block: Block): Block[] {
  const { clip, box } = block;
  const parts = clip?.multicam ? cameraParts(clip) : [];
  if (parts.length < 2) return [block];
  const edgeAt = (frame: number) => Math.max(box.left, Math.min(box.right, Math.round(placeOf(view, frame) * ratio)));
  return parts.flatMap(({ start, end, camera = 0 }, at) => {
    const [left, right] = [edgeAt(start), edgeAt(end)];
    const named = at === 0 ? {} : { words: `MC ${camera + 1}`, brief: String(camera + 1) };
    return right > left ? { ...block, ...named, box: { ...box, left, right } } : [];
  });
}

/** The clips or captions of a row, then what lies over them. `only`: the clips that are wanted. */
export function blocksOf(lane: Lane, only?: ReadonlySet<string>): [things: Block[], transitions: Block[]] {
  const { view, view: { sequence: { display } }, palette, row, color: below, ratio, top } = lane;
  if (row.kind === 'caption') {
    const cues = place(lane, only ? [] : row.track.cues, NARROWEST.cue, between(lane, CUE_GAP), ({ text }, box, isSelected) => (
      { box, tone: palette.tone({ color: 'cue', isSelected, opacity: row.track.hidden ? SILENT : 1, lane: below }), words: spokenText(text).split('\n', 1)[0]! }
    ));
    return [cues, []];
  }
  const { track, kind } = row;
  const isNamed = kind === 'video' ? display.videoNames : display.audioNames;
  const clips = place(lane, only ? track.clips.filter(({ id }) => only.has(id)) : track.clips, NARROWEST.clip, between(lane, CLIP_GAP), (clip, box, isSelected) => {
    const tone = palette.tone({ color: clipColor(view, track, clip), isSelected, opacity: clipOpacity(track, clip), lane: below });
    return { box, tone, words: clipWords(view, clip, isNamed), icon: clipIcon(view, clip), clip };
  });
  if (display.throughEditsAsDotted) for (const [at, block] of clips.entries()) {
    const before = clips[at - 1]?.clip;
    if (before && isThroughEdit(before, block.clip!)) block.isGoingOn = true;
  }
  const height = { top: top + Math.round(ratio), bottom: top + Math.round((1 + TRANSITION_HEIGHT) * ratio) };
  const transitions = place(lane, only ? [] : track.transitions, NARROWEST.transition, height, ({ effectId }, box, isSelected) => (
    { box, tone: palette.tone({ color: isSelected ? 'chosenTransition' : 'transition', isSelected: false, opacity: 1, lane: below }), words: getTransition(effectId)?.name ?? effectId }
  ));
  return [clips, transitions];
}
