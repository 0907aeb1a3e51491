import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { clearRange, continuedPiece, sortClips } from '../cutting/cutting';
import { bringMasks } from '../frameGraph/masks';
import { captionsSeenIn, putCaptions } from '../inStep/captionsInStep';
import { rippleEdit } from '../inStep/ripple';
import { bringTitle, shownTitles, titleOf } from '../simple/titles/shareTitle';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import type { FrameRange } from '../timeline/gaps';
import { canShow, hasShown } from '../timeline/items';
import { clipEnd, isFree } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { addTracks, keepMattes } from '../timeline/tracks';
import { bringCaptionStyles, bringingShown } from './bringShown';
import type { ClipboardContent, CopiedClip, CopiedFrom } from './clipboard';
import { contentAtRate, roomForCopies } from './clipboard';
import { putTransitions } from './loads';
import { putIn } from './openRoom';

/** By how many tracks copies lie higher than what they were copied from: those of one kind stay above each other. */
type Shift = Record<Track['kind'], number>;

const indicesOf = (copies: readonly CopiedFrom[], kind: Track['kind']): number[] =>
  copies.flatMap(({ trackKind, trackIndex }) => (trackKind === kind ? trackIndex : []));

const tracksOf = ({ videoTracks, audioTracks }: Sequence, kind: Track['kind']): Track[] => (kind === 'video' ? videoTracks : audioTracks);

/** The track that a copy goes to. */
const shiftedTrack = (sequence: Sequence, { trackKind, trackIndex }: CopiedFrom, shift: Shift): Track | undefined =>
  tracksOf(sequence, trackKind)[trackIndex + shift[trackKind]];

/** Lets the lowest copy of each kind lie on the first targeted track, else on the one where it was, as far as there are tracks. */
function shiftTo(goal: 'targeted' | 'same', sequence: Sequence, copies: readonly CopiedFrom[]): Shift {
  const shift = (kind: Track['kind']): number => {
    const tracks = tracksOf(sequence, kind);
    const lowest = Math.min(...indicesOf(copies, kind));
    const targeted = goal === 'same' ? -1 : tracks.findIndex((track) => track.targeted && !track.locked);
    return Math.max(0, Math.min(targeted < 0 ? lowest : targeted, tracks.length - 1)) - lowest;
  };
  return { video: shift('video'), audio: shift('audio') };
}

/**
 * Where copies go over what is there, so many frames later: to the targeted tracks. Two kinds mean no harm to what lies there. Sounds
 * without a picture, such as room tone, go back to their own tracks then. Titles would leave a name on black, or lie hidden below a
 * cutaway: where anything is seen, they go back where they were, if that is free and above, else to the nearest free track above.
 */
function shiftOver(sequence: Sequence, { clips, from }: ClipboardContent, later: number): Shift {
  const targeted = shiftTo('targeted', sequence, clips);
  const isClear = (shift: Shift) => clips.every((copy) => {
    const track = shiftedTrack(sequence, copy, shift);
    return !track || (!track.locked && isFree(track, copy.clip.start + later, clipEnd(copy.clip) + later));
  });
  if (clips.every(({ trackKind }) => trackKind === 'audio')) return isClear(targeted) ? targeted : shiftTo('same', sequence, clips);
  if (!clips.every(({ clip }) => titleOf(from, clip))) return targeted;
  const lowest = Math.min(...indicesOf(clips, 'video'));
  const upwards = sequence.videoTracks.slice(lowest + targeted.video).map((_, higher) => ({ ...targeted, video: targeted.video + higher }));
  if (upwards.every(isClear)) return targeted;
  const own = upwards.filter(({ video }) => video === 0);
  return [...own, ...upwards.slice(1)].find(isClear) ?? { ...targeted, video: targeted.video + upwards.length };
}

/**
 * Whether a clip shows what its own project alone has. Copies of a project keep its ids, whatever they show by now; one without a file
 * has none yet.
 */
function isForeign(project: Project, { from }: ClipboardContent, { itemId }: Clip): boolean {
  const isOther = from.id !== project.id || (from.path !== null && from.path !== project.path);
  return itemId !== undefined && (isOther || !(itemId in project.items));
}

const canPaste = ({ project, sequence }: EditContext, copied: ClipboardContent, clip: Clip): boolean =>
  (isForeign(project, copied, clip) ? hasShown(copied.from, clip) : canShow(project, sequence.id, clip));

/** New ids in place of those by which clips belong together. */
const newIds = (prefix: string, ids: readonly (string | undefined)[]) => new Map(ids.flatMap((id) => (id ? [[id, newId(prefix)]] : [])));

/** Makes copies of clips at a frame, linked and grouped with each other alone. What the project lacks of what they show comes along. */
function copying({ project, sequence }: EditContext, copied: ClipboardContent, clips: readonly Clip[]): (clip: Clip, start: number) => Clip {
  const titles = shownTitles(project);
  const foreign = new Set(clips.filter((clip) => isForeign(project, copied, clip)));
  const bringShown = foreign.size > 0 ? bringingShown(project, sequence, copied.from) : undefined;
  const links = newIds('link', clips.map(({ linkId }) => linkId));
  const groups = newIds('group', clips.map(({ groupId }) => groupId));
  return (clip, start) => {
    const whole = { ...clip, start };
    const copy: Clip = start < 0 ? continuedPiece(whole, 0, clipEnd(whole)) : { ...deepCopy(whole), id: newId('clip') };
    if (clip.linkId) copy.linkId = links.get(clip.linkId);
    if (clip.groupId) copy.groupId = groups.get(clip.groupId);
    const title = titleOf(copied.from, clip);
    if (title && (foreign.has(clip) || titles.has(title.item.id))) bringTitle(project, sequence, copy, title);
    else if (foreign.has(clip)) bringShown?.(copy);
    return copy;
  };
}

/** Lets the track mattes of copies name the tracks that were copied with them, wherever these went. */
function keepCopiedMattes({ videoTracks }: Sequence, copies: Clip[], from: readonly CopiedFrom[], shift: Shift): void {
  const mattes: (string | undefined)[] = [];
  for (const index of indicesOf(from, 'video')) mattes[index] = videoTracks[index + shift.video]?.id;
  keepMattes([{ clips: copies }], mattes, videoTracks.map(({ id }) => id));
}

const isEmpty = (sequence: Sequence, [from, to]: FrameRange): boolean => captionsSeenIn(sequence, [from, to]).length === 0
  && !sequence.videoTracks.some(({ clips }) => clips.some((clip) => clip.start < to && clipEnd(clip) > from));

/** Puts down those of the copied clips that fit: the project can show them. */
const putCopies = rippleEdit((
  context: EditContext, copied: ClipboardContent, fitting: readonly CopiedClip[], at: number, mode: 'overwrite' | 'insert', shift: Shift,
): EditResult => {
  const { project, sequence } = context;
  const isInsert = mode === 'insert';
  const result = editResult(isInsert ? t('Paste Insert') : t('Paste'));
  const left = copied.clips.length - fitting.length;
  if (left > 0) {
    result.warnings = [t('{n, plural, one {# clip was left out: this project can’t show it here.} other {# clips were left out: this project can’t show them here.}}', { n: left })];
  }
  const placed = fitting.flatMap(({ clip, ...from }) => {
    const track = shiftedTrack(sequence, from, shift);
    return track && !track.locked ? { clip, track } : [];
  });
  if (!placed.length) return result;

  const used = [...new Set(placed.map(({ track }) => track))];
  const { baseFrame, endFrame } = isInsert ? roomForCopies(copied.clips) : copied;
  const [length, later] = [endFrame - baseFrame, at - baseFrame];
  const hasRoomForCaptions = isInsert || isEmpty(sequence, [at, at + length]);
  const copyAt = copying(context, copied, placed.map(({ clip }) => clip));
  putIn(sequence, used, mode, at, length, () => {
    for (const { clip, track } of placed) {
      if (clipEnd(clip) + later <= 0) continue;
      const copy = copyAt(clip, clip.start + later);
      result.removed.push(...clearRange(track, copy.start, clipEnd(copy), false));
      track.clips.push(copy);
      result.created.push(copy);
    }
    used.forEach(sortClips);
    keepCopiedMattes(sequence, result.created, copied.clips, shift);
    if (copied.frame) bringMasks(project, sequence, result.created, copied.frame);
    for (const { transition: { movriOut: _before, ...transition }, ...from } of copied.transitions ?? []) {
      const track = shiftedTrack(sequence, from, shift);
      if (track && used.includes(track)) putTransitions(track, [{ ...deepCopy(transition), id: newId('tr') }], later);
    }
  });
  if (hasRoomForCaptions && copied.captions?.length) {
    putCaptions(sequence, copied.captions.map(({ track, cue }) => ({ track, cue: { ...cue, id: newId('cue') } })), later);
    bringCaptionStyles(project, sequence, copied.from);
  }
  return result;
});

/**
 * Puts copied clips down at a frame, over what is there or in between: on the targeted tracks, or on the same as before. Copies are
 * linked and grouped with each other alone. Where there are too few tracks for them to stay above each other, they get further ones:
 * they would lie over the film on tracks that aren't meant.
 */
export function pasteIntoSequence(
  context: EditContext, content: ClipboardContent, at: number, mode: 'overwrite' | 'insert' = 'overwrite',
  goal: 'targeted' | 'same' = 'targeted',
): EditResult {
  const sequence = forReading(context.sequence);
  const copied = contentAtRate(content, sequence.settings.timebase);
  const fitting = copied.clips.filter(({ clip }) => canPaste(context, copied, clip));
  const shift = mode === 'overwrite' && goal === 'targeted' ? shiftOver(sequence, copied, at - copied.baseFrame) : shiftTo(goal, sequence, copied.clips);
  const missing = (kind: Track['kind']) => Math.max(0, Math.max(...indicesOf(fitting, kind)) + shift[kind] + 1 - tracksOf(sequence, kind).length);
  addTracks(context.sequence, { video: missing('video'), audio: missing('audio') });
  return putCopies(context, copied, fitting, at, mode, shift);
}
