import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipById, frames } from '../../model/simple/clips';
import { extraVoiceTracks, newTextLane, seqOf, voiceTrack } from '../../model/simple/lanes';
import { addText } from '../../model/simple/titles/simpleText';
import { simpleStore } from '../store/simpleStore';
import { runHelperJob } from './helperJob';
import { framesASecond, playedFrames, usedSpan } from './sourceSpan';

/** Characters of a caption's line. */
const LONGEST_LINE = 42;
/** Seconds for which a caption stays where there is room. */
const SHORTEST = 0.8;

/** Something said, in seconds of its file. */
interface Segment {
  start: number;
  end: number;
  text: string;
}

/** Frames of the film. */
export interface CaptionCue {
  at: number;
  end: number;
  text: string;
}

export interface MergedCue {
  at: number;
  len: number;
  text: string;
}

/** Puts cues in order, none over another: those that begin together become one. Short ones stay for `shortest` frames. */
export function mergeCaptionSegments(cues: readonly CaptionCue[], shortest: number): MergedCue[] {
  const kept: CaptionCue[] = [];
  for (const { at, end, text } of [...cues].sort((a, b) => a.at - b.at)) {
    const last = kept.at(-1);
    if (last && at <= last.at) {
      last.text = `${last.text} ${text.trim()}`.trim();
      last.end = Math.max(last.end, end);
    } else {
      kept.push({ at, end, text: text.trim() });
    }
  }
  return kept.map(({ at, end, text }, i) => {
    const room = (kept[i + 1]?.at ?? Infinity) - at;
    return { at, len: Math.max(1, Math.min(room, Math.max(shortest, end - at))), text };
  });
}

/** Clips with speech, lane by lane. */
function speakingClips(project: Project): Clip[] {
  const sequence = seqOf(project);
  return [voiceTrack(sequence), ...extraVoiceTracks(sequence)].flatMap(({ clips }) => clips).filter((clip) => {
    const media = project.items[clip.itemId ?? '']?.media;
    return clip.enabled && media !== undefined && media.audio.length > 0;
  });
}

/** Where a clip's words are heard in the film as it is now. */
function cuesOf(project: Project, clipId: string, segments: readonly Segment[]): CaptionCue[] {
  const clip = clipById(seqOf(project), clipId);
  if (!clip) return [];
  const perSecond = framesASecond(project, clip);
  return segments.flatMap(({ start, end, text }) => {
    const [from, to] = playedFrames(clip, perSecond, start, end);
    const cue = { at: clip.start + Math.max(0, from), end: clip.start + Math.min(clip.duration, to), text };
    return to > 0 && from < clip.duration ? cue : [];
  });
}

/**
 * Writes down what is said in the film as captions on a lane of their own. `language`: "auto" or two letters. `report`
 * gets the share that is done and the name of the clip that is being listened to. Answers how many captions were added;
 * fails with the reason.
 */
export async function captionsFromSpeech(
  styleId: string, language: string, report: (share: number, name: string) => void, isStopped: () => boolean,
): Promise<number> {
  const { project } = simpleStore.get();
  if (!project) return 0;
  const { opening } = simpleStore;
  const clips = speakingClips(project);
  const heard = new Map<string, Segment[]>();
  for (const [k, clip] of clips.entries()) {
    if (isStopped()) break;
    const { start, seconds } = usedSpan(clip, framesASecond(project, clip));
    const path = project.items[clip.itemId ?? '']?.media?.path;
    report(k / clips.length, clip.name);
    const { result } = await runHelperJob<{ segments?: Segment[] }>(
      'cap', { path, start, seconds, language, maxChars: LONGEST_LINE },
      (percent) => report((k + percent / 100) / clips.length, clip.name), isStopped,
    );
    heard.set(clip.id, result?.segments ?? []);
  }

  let count = 0;
  if (simpleStore.opening !== opening) return 0;
  simpleStore.commit(t('Add captions'), (draft) => {
    const cues = mergeCaptionSegments([...heard].flatMap(([id, segments]) => cuesOf(draft, id, segments)), frames(seqOf(draft), SHORTEST));
    count = cues.length;
    if (!count) return false;
    const lane = newTextLane(seqOf(draft), t('Captions')).id;
    for (const { at, len, text } of cues) addText(draft, styleId, at, len, text, lane);
    return true;
  });
  return count;
}
