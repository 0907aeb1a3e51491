import type { Clip } from '../../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../../src/core/model/project';
import type { SoundLevels } from '../../../../media/strips/soundLevels';
import { drawnSound, knownSoundLevels, levelsKey, LEVELS_PER_SECOND, requestSoundLevels } from '../../../../media/strips/soundLevels';
import { thumbnailShape } from '../../../../media/strips/thumbnails';
import type { Queued } from '../../../../media/strips/workQueue';
import { clipFrameSource, seenPicture } from '../../../../model/frameGraph/frameSource';
import { fileSpeed } from '../../../../model/time/itemTime';
import { curveOf } from '../../../../model/time/curve';
import { clipEnd } from '../../../../model/timeline/lookup';
import { soundsInside } from '../../../../model/timeline/nestedSounds';
import { getState } from '../../../core/store/store';
import { placeOf } from '../geometry';
import type { Block, Lane } from './blocks';
import type { Palette } from './palette';
import type { Box, Pixels, Sprite } from './pixels';
import type { StripRequest } from './stripSprites';
import { knownStripSprite, nearestStripSprite, requestStripSprite } from './stripSprites';

/** Collects what a drawing lacks, by name. */
export type Lacks = Map<string, () => Queued<unknown>>;

/** Edges that lie between two thin lines. */
const HATCH = 8;

/** Share that the colour of a landing place has in what lies there. */
const COVERED = 0.7;

/** Pixels of a block that are left free of pictures: all but its edge. */
const inside = ({ box: { left, top, right, bottom }, tone: { edgeWidth } }: Block): Box =>
  ({ left: left + edgeWidth, top: top + edgeWidth, right: right - edgeWidth, bottom: bottom - edgeWidth });

/** A block's box with its edge and round corners. */
export function fillBlock(pixels: Pixels, block: Block): void {
  const { box, tone: { box: color, edge, edgeWidth, hatch, corner: { width, colors } }, isGoingOn } = block;
  const { left, top, right, bottom } = box;
  pixels.fill(edge, box);
  if (right - left <= 2 * edgeWidth) return;
  pixels.fill(color, inside(block));
  if (hatch !== undefined) pixels.hatch(hatch, HATCH * edgeWidth, inside(block));
  if (isGoingOn) {
    for (let y = top; y < bottom; y += 4 * edgeWidth) pixels.fill(color, { left: left - edgeWidth, right: left + edgeWidth, top: y, bottom: Math.min(bottom, y + 2 * edgeWidth) });
    return;
  }
  if (right - left < 3 * width) return;
  for (const [at, shade] of colors.entries()) {
    const [x, y] = [at % width, Math.floor(at / width)];
    for (const across of [left + x, right - 1 - x]) for (const down of [top + y, bottom - 1 - y]) pixels.dot(shade, across, down);
  }
}

/** The place that a clip in the hand left. */
export const outline = (pixels: Pixels, { box, tone: { mark } }: Block): void => pixels.frame(mark, 1, box);

/** Where something would land: what lies there darkens under a framed box. */
export function land(pixels: Pixels, palette: Palette, box: Box, ratio: number): void {
  const edge = Math.round(ratio);
  pixels.cover(palette.packed(palette.token('accent-soft')), COVERED, box);
  pixels.frame(palette.packed(palette.token('accent')), edge, box);
}

/** Continuous pictures are taken at steps of a power of two, so that most stay the same while one zooms. */
const stepFor = (frames: number): number => 2 ** Math.ceil(Math.log2(Math.max(1, frames)));

/** Pictures from the clip: at its ends, or side by side. */
function placePictures(pixels: Pixels, { view: { project, sequence, scale }, ratio }: Lane, block: Block, clip: Clip, lacks: Lacks): void {
  const room = inside(block);
  const height = room.bottom - room.top;
  const { ground, opacity } = block.tone;
  const pictureAt = (frame: number, place: StripRequest['place']): Sprite | null => {
    const picture = seenPicture(project, sequence, clip, frame);
    if (!picture) return null;
    const request: StripRequest = { ...picture, height, ground, opacity, place };
    const known = knownStripSprite(request);
    if (known !== undefined) return known;
    lacks.set(`${place} ${request.seconds} ${height} ${ground} ${request.path}`, () => requestStripSprite(request));
    return nearestStripSprite(request);
  };

  const setting = sequence.display.videoThumbnails;
  if (setting !== 'all') {
    const head = pictureAt(clip.start, 'head');
    if (head) pixels.place(head, room.left, room);
    const after = room.left + (head?.width ?? 0);
    const tail = setting === 'head-and-tail' && room.right - after > height ? pictureAt(clipEnd(clip) - 1, 'tail') : null;
    if (tail) pixels.place(tail, room.right - tail.width, { ...room, left: after });
    return;
  }
  const { width: across = 16, height: down = 9 } = clipFrameSource(project, sequence, clip, clip.start) ?? {};
  const width = Math.max(1, Math.round(height * thumbnailShape(across, down)));
  const step = stepFor(width / ratio * scale);
  const first = Math.max(0, Math.floor(-room.left / width));
  for (let left = room.left + first * width; left < Math.min(room.right, pixels.width); left += width) {
    const frame = Math.floor((left - room.left) / ratio * scale / step) * step;
    const tile = pictureAt(Math.min(clip.start + frame, clipEnd(clip) - 1), 'tile');
    if (tile) pixels.place(tile, left, { ...room, left, right: Math.min(room.right, left + width) });
  }
}

/** How loud a clip is, column by column, from its in-point forwards, whichever way it plays. */
function drawLevels(pixels: Pixels, levels: SoundLevels, { view, ratio }: Lane, color: number, { left, top, right, bottom }: Box, clip: Clip, item: ProjectItem): void {
  const { num, den } = view.sequence.settings.timebase;
  const { at } = curveOf({ ...clip, speed: { ...clip.speed, reverse: false } });
  const perFrame = LEVELS_PER_SECOND * den / num * fileSpeed(item);
  const placeAt = (x: number) => Math.round(at((x / ratio + view.scroll) * view.scale) * perFrame);
  const [middle, half] = [(top + bottom) / 2, (bottom - top) / 2];
  let from = placeAt(Math.max(0, left));
  for (let x = Math.max(0, left); x < Math.min(right, pixels.width); x++) {
    const to = placeAt(x + 1);
    const loud = half * levels.between(from, Math.max(from + 1, to));
    const upper = Math.floor(middle - loud);
    pixels.column(color, x, upper, Math.max(upper + 1, Math.ceil(middle + loud)));
    from = to;
  }
}

/** Sequences inside each other whose sounds are drawn. */
const DEEPEST = 4;

function placeWaveform(pixels: Pixels, lane: Lane, color: number, room: Box, clip: Clip, lacks: Lacks, depth = 0): void {
  const { project, sequence } = lane.view;
  const item = project.items[clip.itemId ?? ''];
  const nested = project.sequences[item?.sequenceId ?? ''];
  if (nested) {
    for (const sound of depth < DEEPEST ? soundsInside(clip, sequence, nested) : []) {
      const [left, right] = [sound.start, clipEnd(sound)].map((frame) => Math.round(placeOf(lane.view, frame) * lane.ratio)) as [number, number];
      const part = { ...room, left: Math.max(room.left, left), right: Math.min(room.right, right) };
      if (part.right > part.left) placeWaveform(pixels, lane, color, part, sound, lacks, depth + 1);
    }
    return;
  }
  const sound = item?.media?.audio.length ? drawnSound(item, clip) : undefined;
  if (!sound) return;
  const { path, channels } = sound;
  const levels = knownSoundLevels(path, channels);
  if (levels) drawLevels(pixels, levels, lane, color, room, clip, item!);
  else if (levels === undefined && getState().prefs.audio.automaticAudioWaveformGeneration) lacks.set(`levels ${levelsKey(path, channels)}`, () => requestSoundLevels(path, channels));
}

/** What a clip's box shows of its media. */
export function placeMedia(pixels: Pixels, lane: Lane, block: Block, lacks: Lacks): void {
  const { clip, box, tone } = block;
  if (!clip || tone.hatch !== undefined || box.right - box.left <= 3 * tone.edgeWidth) return;
  const { row, view: { sequence: { display } } } = lane;
  if (row.kind === 'video' && display.videoThumbnails !== 'none') placePictures(pixels, lane, block, clip, lacks);
  if (row.kind === 'audio' && display.audioWaveform) placeWaveform(pixels, lane, tone.mark, inside(block), clip, lacks);
}
