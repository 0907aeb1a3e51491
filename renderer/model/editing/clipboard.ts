import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames } from '../../../src/core/time/rational';
import type { FrameSize } from '../frameGraph/frameShape';
import { frameSize } from '../frameGraph/frameShape';
import { bringMasks } from '../simple/masks';
import { bringTitle, shownTitles, titleOf } from '../simple/titles/shareTitle';
import { nestedSequenceOf } from '../time/shownClip';
import type { SceneCaption } from '../timeline/captionsInStep';
import { captionsAtRate, captionsOf, liftCaptions, putCaptions, sceneTrack } from '../timeline/captionsInStep';
import { clearRange, continuedPiece, sortClips } from '../timeline/cutting';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { containsSequence } from '../timeline/items';
import type { FrameRange } from '../timeline/gaps';
import { expandSelection, isBeside } from '../timeline/links';
import { allTracks, clipEnd, isFree } from '../timeline/lookup';
import { partLinks, rangesOf } from '../timeline/partLinks';
import { copySequence } from '../timeline/plainTracks';
import { forReading } from '../timeline/reading';
import { deleteClips } from '../timeline/removal';
import { rippleEdit } from '../timeline/ripple';
import { relinkPieces, withOwnSounds } from '../timeline/takes';
import { addTracks, keepMattes } from '../timeline/tracks';
import { transitionsWithin } from '../timeline/transitions';
import type { ClipAttributes } from './attributes';
import { attributesOf } from './attributes';
import { bringCaptionStyles, bringingShown } from './bringShown';
import { clipAtRate } from './clipAtRate';
import { putTransitions } from './loads';
import { putIn } from './openRoom';

interface CopiedFrom {
  trackKind: Track['kind'];
  trackIndex: number;
}

/** Copied clips. They outlive the project that they come from. */
export interface ClipboardContent {
  clips: (CopiedFrom & { clip: Clip })[];
  /** Those that join nothing but these clips. */
  transitions?: (CopiedFrom & { transition: Transition })[];
  /** Where their place begins and ends. Sound may begin before its picture or end after it: it lies over that of its neighbours there. */
  baseFrame: number;
  endFrame: number;
  /** Of the sequence that they were copied from: it counts their frames. */
  timebase: Rational;
  /** Of that sequence too: masks are measured by it. */
  frame?: FrameSize;
  /** What is said in copied scenes of the film. It comes along where room is made for them, or is free. */
  captions?: SceneCaption[];
  /** As it was then: others may lack what the clips show. */
  from: Project;
  /** Present when one clip was copied, with or without the sound linked to it. */
  attributes?: ClipAttributes;
}

function placeOf(clips: ClipboardContent['clips']): Pick<ClipboardContent, 'baseFrame' | 'endFrame'> {
  const pictures = clips.flatMap(({ trackKind, clip }) => (trackKind === 'video' && clip.linkId ? clip : []));
  const own = clips.flatMap(({ trackKind, clip }) => (
    trackKind === 'audio' && pictures.some((picture) => picture.linkId === clip.linkId && isBeside(clip, picture)) ? [] : clip));
  return own.length ? { baseFrame: Math.min(...own.map(({ start }) => start)), endFrame: Math.max(...own.map(clipEnd)) } : { baseFrame: 0, endFrame: 0 };
}

/**
 * The frames for which copied clips need room between others. Scenes need it for their pictures, which have to meet the cut, and what goes
 * on to be said: titles and cutaways may reach beyond them.
 */
function roomFor(clips: ClipboardContent['clips']): ReturnType<typeof placeOf> {
  const lowest = Math.min(...clips.flatMap(({ trackKind, trackIndex }) => (trackKind === 'video' ? trackIndex : [])));
  const pictures = clips.filter(({ trackKind, trackIndex }) => trackKind === 'video' && trackIndex === lowest);
  const links = new Set(pictures.flatMap(({ clip: { linkId } }) => linkId || []));
  const sounds = clips.filter(({ trackKind, clip: { linkId = '' } }) => trackKind === 'audio' && links.has(linkId));
  return placeOf(sounds.length > 0 ? [...pictures, ...sounds] : clips);
}

function contentOf(clips: ClipboardContent['clips'], timebase: Rational, from: Project): ClipboardContent {
  const content = { clips, ...placeOf(clips), timebase, from };
  const [first, ...others] = clips;
  if (!first || others.some(({ clip: { linkId } }) => !linkId || linkId !== first.clip.linkId)) return content;
  const sounds = clips.filter(({ trackKind }) => trackKind === 'audio');
  // Of a sound from which a cough was cut, the first piece.
  const ofTracks = sounds.filter(({ trackIndex }, i) => trackIndex !== sounds[i - 1]?.trackIndex);
  return { ...content, attributes: attributesOf(first.clip, ofTracks.map(({ clip }) => clip)) };
}

/** The same clips for a sequence of another rate. */
export function contentAtRate({ clips, transitions = [], captions = [], timebase: own, from }: ClipboardContent, timebase: Rational): ClipboardContent {
  const count = (frames: number) => convertFrames(frames, own, timebase);
  return {
    ...contentOf(clips.map(({ clip, ...place }) => ({ ...place, clip: clipAtRate(clip, own, timebase, from) })), timebase, from),
    transitions: transitions.map(({ transition, ...place }) => {
      const { start, duration, cutAt } = transition;
      return { ...place, transition: { ...transition, start: count(start), duration: Math.max(1, count(duration)), cutAt: count(cutAt) } };
    }),
    captions: captionsAtRate(captions, count),
  };
}

/** Copies clips, with those linked to them and grouped with them. */
export function clipboardFromSelection({ project, sequence }: EditContext, clipIds: readonly string[]): ClipboardContent {
  const film = copySequence(forReading(sequence));
  const chosen = new Set(withOwnSounds(film, expandSelection(film, clipIds)));
  const tracks = allTracks(film).map((track) => ({ track, place: { trackKind: track.kind, trackIndex: track.index } }));
  const clips = tracks.flatMap(({ track, place }) => track.clips.filter(({ id }) => chosen.has(id)).map((clip) => ({ clip: deepCopy(clip), ...place })));
  const transitions = tracks.flatMap(({ track, place }) => transitionsWithin(track, chosen).map((transition) => ({ transition: deepCopy(transition), ...place })));
  const scenes = rangesOf(sceneTrack(forReading(sequence))?.clips.filter(({ id }) => chosen.has(id)) ?? []);
  const captions = scenes.flatMap((scene) => captionsOf(forReading(sequence), scene));
  return {
    ...contentOf(clips, sequence.settings.timebase, forReading(project)), frame: frameSize(sequence.settings),
    ...transitions.length && { transitions }, ...captions.length && { captions },
  };
}

/**
 * Cuts out clips that were copied, and what is said in their scenes: where a gap stays, it would otherwise be there twice. It stays with
 * a sound that does.
 */
export function cutClips(context: EditContext, clipIds: readonly string[]): EditResult {
  const { sequence } = context;
  const [film, chosen] = [sceneTrack(forReading(sequence)), new Set(clipIds)];
  if (film && !film.locked && expandSelection(sequence, clipIds).every((id) => chosen.has(id))) {
    for (const scene of rangesOf(film.clips.filter(({ id }) => chosen.has(id)))) liftCaptions(sequence, scene);
  }
  return deleteClips(context, clipIds, true);
}

/** Tracks that copies go to. A number is the place of the lowest one with pictures. */
type Lanes = 'targeted' | 'same' | number;

/** The place of the track that the lowest copied clip of a kind goes to: the first targeted one, else the one where it was, as far as there are tracks. */
function lowestPlace(tracks: readonly Track[], lowest: number, lanes: Lanes): number {
  if (typeof lanes === 'number') return lanes;
  const targeted = lanes === 'same' ? -1 : tracks.findIndex((track) => track.targeted && !track.locked);
  return Math.max(0, Math.min(targeted < 0 ? lowest : targeted, tracks.length - 1));
}

const indicesOf = (copies: readonly CopiedFrom[], kind: Track['kind']) => copies.filter(({ trackKind }) => trackKind === kind).map(({ trackIndex }) => trackIndex);

/** The tracks that copies go to: those of one kind stay above each other. */
function destinations({ videoTracks, audioTracks }: Sequence, copies: readonly CopiedFrom[], lanes: Lanes): (from: CopiedFrom) => Track | undefined {
  const reached = (tracks: readonly Track[], kind: Track['kind']) => {
    const lowest = Math.min(...indicesOf(copies, kind));
    const first = lowestPlace(tracks, lowest, lanes);
    return (index: number) => tracks[first + index - lowest];
  };
  const trackAt = { video: reached(videoTracks, 'video'), audio: reached(audioTracks, 'audio') };
  return ({ trackKind, trackIndex }) => trackAt[trackKind](trackIndex);
}

/**
 * Where titles go. On the targeted track they would take the film's place and leave a name on black, or lie hidden below a cutaway: where
 * anything is seen, they go back where they were, if that is free and above, else to the nearest free track above.
 */
function lanesForTitles({ videoTracks, settings }: Sequence, copied: ClipboardContent, at: number): Lanes {
  if (!copied.clips.every(({ clip }) => titleOf(copied.from, clip))) return 'targeted';
  const { clips, baseFrame } = contentAtRate(copied, settings.timebase);
  const lowest = Math.min(...indicesOf(clips, 'video'));
  const targeted = lowestPlace(videoTracks, lowest, 'targeted');
  const takesThem = (place: number) => clips.every(({ clip, trackIndex }) => {
    const track = videoTracks[place + trackIndex - lowest];
    return !track || (!track.locked && isFree(track, clip.start + at - baseFrame, clipEnd(clip) + at - baseFrame));
  });
  const places = [...videoTracks.keys()].slice(targeted);
  const wanted = places.every(takesThem) ? [targeted] : [...places.filter((place) => place === lowest), ...places.slice(1)];
  return wanted.find(takesThem) ?? videoTracks.length;
}

/** Where sounds without a picture go. On the targeted track, room tone would take the place of what is said: then they go back to their own. */
function lanesForSounds(sequence: Sequence, copied: ClipboardContent, at: number): Lanes {
  const { clips, baseFrame } = contentAtRate(copied, sequence.settings.timebase);
  const trackOf = destinations(sequence, clips, 'targeted');
  const isFreeThere = ({ clip, ...from }: (typeof clips)[number]) => {
    const track = trackOf(from);
    return !track || isFree(track, clip.start + at - baseFrame, clipEnd(clip) + at - baseFrame);
  };
  return clips.every(isFreeThere) ? 'targeted' : 'same';
}

/** Whether the project has what the clip shows. */
function holds(project: Project, clip: Clip): boolean {
  const nested = nestedSequenceOf(project, clip);
  return (clip.itemId === undefined || clip.itemId in project.items) && (nested === undefined || nested in project.sequences);
}

/** Whether the project has what the clip shows, and it may be shown in this sequence. */
export const canShow = (project: Project, sequenceId: string, clip: Clip): boolean =>
  holds(project, clip) && !containsSequence(project, nestedSequenceOf(project, clip) ?? '', sequenceId);

/**
 * Whether a clip shows what its own project alone has. Copies of a project keep its ids, whatever they show by now; one without a file
 * has none yet.
 */
function isForeign(project: Project, { from }: ClipboardContent, { itemId }: Clip): boolean {
  const isOther = from.id !== project.id || (from.path !== null && from.path !== project.path);
  return itemId !== undefined && (isOther || !(itemId in project.items));
}

const canPaste = ({ project, sequence }: EditContext, copied: ClipboardContent, clip: Clip): boolean =>
  (isForeign(project, copied, clip) ? holds(copied.from, clip) : canShow(project, sequence.id, clip));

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
function keepCopiedMattes({ videoTracks }: Sequence, clips: Clip[], from: readonly CopiedFrom[], trackOf: (from: CopiedFrom) => Track | undefined): void {
  const mattes: (string | undefined)[] = [];
  for (const index of indicesOf(from, 'video')) mattes[index] = trackOf({ trackKind: 'video', trackIndex: index })?.id;
  keepMattes([{ clips }], mattes, videoTracks.map(({ id }) => id));
}

const isEmpty = (sequence: Sequence, [from, to]: FrameRange): boolean => captionsOf(sequence, [from, to]).length === 0
  && !sequence.videoTracks.some(({ clips }) => clips.some((clip) => clip.start < to && clipEnd(clip) > from));

const pasteOntoTracks = rippleEdit((
  context: EditContext,
  copied: ClipboardContent,
  at: number,
  mode: 'overwrite' | 'insert',
  lanes: Lanes,
): EditResult => {
  const { project, sequence } = context;
  const isInsert = mode === 'insert';
  const result = editResult(isInsert ? t('Paste Insert') : t('Paste'));
  const content = contentAtRate(copied, sequence.settings.timebase);
  const fitting = content.clips.filter(({ clip }) => canPaste(context, copied, clip));
  const left = content.clips.length - fitting.length;
  if (left > 0) {
    result.warnings = [t('{n, plural, one {# clip was left out: this project can’t show it here.} other {# clips were left out: this project can’t show them here.}}', { n: left })];
  }
  const trackOf = destinations(sequence, content.clips, lanes);
  const placed = fitting.flatMap(({ clip, ...from }) => {
    const track = trackOf(from);
    return track && !track.locked ? { clip, track } : [];
  });
  if (!placed.length) return result;

  const used = [...new Set(placed.map(({ track }) => track))];
  const { baseFrame: from, endFrame: to } = isInsert ? roomFor(content.clips) : content;
  const [length, later] = [to - from, at - from];
  const hasRoomForCaptions = isInsert || isEmpty(sequence, [at, at + length]);
  const copyAt = copying(context, copied, placed.map(({ clip }) => clip));
  relinkPieces(sequence, () => putIn(sequence, used, mode, at, length, () => {
    for (const { clip, track } of placed) {
      if (clipEnd(clip) + later <= 0) continue;
      const copy = copyAt(clip, clip.start + later);
      result.removed.push(...clearRange(track, copy.start, clipEnd(copy), false));
      track.clips.push(copy);
      result.created.push(copy);
    }
    used.forEach(sortClips);
    keepCopiedMattes(sequence, result.created, content.clips, trackOf);
    if (copied.frame) bringMasks(project, sequence, result.created, copied.frame);
    for (const { transition: { movriOut: _before, ...transition }, ...place } of content.transitions ?? []) {
      const track = trackOf(place);
      if (track && used.includes(track)) putTransitions(track, [{ ...deepCopy(transition), id: newId('tr') }], later);
    }
    partLinks(sequence, rangesOf(result.created));
  }));
  if (hasRoomForCaptions) {
    putCaptions(sequence, (content.captions ?? []).map(({ track, cue }) => ({ track, cue: { ...cue, id: newId('cue') } })), later);
    if (content.captions?.length) bringCaptionStyles(project, sequence, copied.from);
  }
  return result;
});

/**
 * Puts copied clips down at a frame, over what is there or in between. Copies are linked and grouped with each other alone. Where
 * there are too few tracks for them to stay above each other, they get further ones: they would lie over the film on tracks that
 * aren't meant.
 */
export function pasteIntoSequence(
  context: EditContext, copied: ClipboardContent, at: number, mode: 'overwrite' | 'insert' = 'overwrite', wanted: Lanes = 'targeted',
): EditResult {
  const { videoTracks, audioTracks } = forReading(context.sequence);
  const lanesFor = copied.clips.every(({ trackKind }) => trackKind === 'audio') ? lanesForSounds : lanesForTitles;
  const lanes = mode === 'overwrite' && wanted === 'targeted' ? lanesFor(forReading(context.sequence), copied, at) : wanted;
  const fitting = copied.clips.filter(({ clip }) => canPaste(context, copied, clip));
  const missing = (kind: Track['kind'], tracks: readonly Track[]): number => {
    const [lowest, highest] = [Math.min(...indicesOf(copied.clips, kind)), Math.max(...indicesOf(fitting, kind))];
    return Math.max(0, lowestPlace(tracks, lowest, lanes) + highest - lowest + 1 - tracks.length);
  };
  addTracks(context.sequence, { video: missing('video', videoTracks), audio: missing('audio', audioTracks) });
  return pasteOntoTracks(context, copied, at, mode, lanes);
}
