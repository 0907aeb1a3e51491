import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Transition } from '../../../../src/core/model/transitions';
import { audioSampleRate, effects, frameSide, params } from '../../../../src/core/project/damage';
import type { Shape } from '../../../../src/core/project/shape';
import { each, flag, isRecord, isTooDeep, list, mapOf, maybe, number, positive, record, text } from '../../../../src/core/project/shape';
import { LONGEST_SECONDS } from '../shared/limits';

/** The objects of an OpenTimelineIO file that are read here. Files leave out what they like, or write null. */

type Maybe<T> = T | null | undefined;

/** `value` counts at `rate`, a number a second. */
export interface OtioTime {
  value: number;
  rate: number;
}

export interface OtioRange {
  start_time: OtioTime;
  duration: OtioTime;
}

export interface OtioMarker {
  name?: Maybe<string>;
  comment?: Maybe<string>;
  marked_range: OtioRange;
}

export interface OtioReference {
  OTIO_SCHEMA: string;
  name?: Maybe<string>;
  target_url?: Maybe<string>;
  /** What makes the picture, of clips without a file. */
  generator_kind?: Maybe<string>;
  /** What there is of the media, by its own clock. */
  available_range?: Maybe<OtioRange>;
}

/** What else a clip of ours has that other programs have no place for. */
export type OurClipFields = Partial<Pick<Clip, 'gainDb' | 'channelMap' | 'blendMode' | 'frameScaling' | 'rampPart' | 'whole'>>;

/** What only this program knows of a clip or a transition. */
export interface OurMetadata extends OurClipFields {
  itemId?: Maybe<string>;
  linkId?: Maybe<string>;
  effects?: Maybe<EffectInstance[]>;
  /** Where its source begins, in frames of the sequence: several may show the same picture. */
  sourceStart?: Maybe<number>;
  effectId?: Maybe<string>;
  params?: Maybe<Transition['params']>;
}

/** What lies on a track, and tracks and stacks themselves. Which fields it has depends on its schema. */
export interface OtioItem {
  OTIO_SCHEMA: string;
  name?: Maybe<string>;
  enabled?: Maybe<boolean>;
  kind?: Maybe<string>;
  children?: OtioItem[];
  /** The part that is shown, by the clock of the media or the track. Absent: all. */
  source_range?: Maybe<OtioRange>;
  effects?: Maybe<{ OTIO_SCHEMA: string; time_scalar?: Maybe<number> }[]>;
  markers?: Maybe<OtioMarker[]>;
  media_reference?: Maybe<OtioReference>;
  media_references?: Maybe<Record<string, OtioReference>>;
  active_media_reference_key?: Maybe<string>;
  in_offset?: OtioTime;
  out_offset?: OtioTime;
  metadata?: Maybe<{ movri?: Maybe<OurMetadata> }>;
}

export interface OtioTimeline {
  name?: Maybe<string>;
  /** The timecode of its first frame, of which only the rate is read. */
  global_start_time?: Maybe<{ rate?: Maybe<number> }>;
  tracks?: Maybe<OtioItem>;
  metadata?: Maybe<{ movri?: Maybe<{ version?: Maybe<number>; width?: Maybe<number>; height?: Maybe<number>; sampleRate?: Maybe<number> }> }>;
}

/**
 * Of our own files. The first ones have no number: there a clip is as long as what it takes of its media, at whatever speed, and its
 * markers count from its beginning.
 */
export const OTIO_VERSION = 2;

/** Whether an object has a schema, of whatever version. */
export const isA = ({ OTIO_SCHEMA }: { OTIO_SCHEMA: string }, schema: string): boolean => OTIO_SCHEMA.startsWith(`${schema}.`);

export const referenceOf = ({ media_references: all, media_reference: only, active_media_reference_key: active }: OtioItem): Maybe<OtioReference> =>
  all?.[active ?? 'DEFAULT_MEDIA'] ?? only;

/** The part of its media that a clip shows. */
export const clipRange = (clip: OtioItem): Maybe<OtioRange> => clip.source_range ?? referenceOf(clip)?.available_range;

const isTime = record({ value: number, rate: positive });
const time: Shape = (stored) => {
  const fault = isTime(stored);
  if (fault !== null) return fault;
  const { value, rate } = stored as OtioTime;
  return Math.abs(value / rate) <= LONGEST_SECONDS ? null : 'value';
};
const length: Shape = (stored) => time(stored) ?? ((stored as OtioTime).value >= 0 ? null : 'value');
const range = record({ start_time: time, duration: length });
const markers = list(record({ marked_range: range }, { name: text, comment: text }));
const reference = record({ OTIO_SCHEMA: text }, { ...each(text, 'name target_url generator_kind'), available_range: range });
const ours = (shape: Shape) => record({}, { movri: shape });
const common = { name: text, enabled: flag, markers };

const clipFields = record({}, {
  ...common, source_range: range, media_reference: reference, media_references: mapOf(maybe(reference)), active_media_reference_key: text,
  effects: list(record({ OTIO_SCHEMA: text }, { time_scalar: number })), metadata: ours(record({}, {
    ...each(text, 'itemId linkId blendMode frameScaling'), gainDb: number, sourceStart: number, channelMap: list(number), effects,
    rampPart: record(each(number, 'from to end')), whole: record(each(number, 'before duration')),
  })),
});
const clip: Shape = (stored) => clipFields(stored) ?? (clipRange(stored as OtioItem) ? null : 'source_range');
const transition = record(each(length, 'in_offset out_offset'), { metadata: ours(record({}, { effectId: text, params })) });
const item: Shape = (stored) => {
  if (!isRecord(stored) || typeof stored.OTIO_SCHEMA !== 'string') return 'OTIO_SCHEMA';
  const [schema] = stored.OTIO_SCHEMA.split('.');
  return SHAPES.get(schema!)?.(stored) ?? null;
};
const composition = record({ children: list(item) }, { ...common, kind: text, source_range: range });
const SHAPES = new Map([
  ['Clip', clip], ['Gap', record({ source_range: range })], ['Transition', transition], ['Track', composition], ['Stack', composition],
]);
const timeline = record({}, { name: text, global_start_time: record({}, { rate: number }), tracks: composition, metadata: ours(record({}, { version: number, ...each(frameSide, 'width height'), sampleRate: audioSampleRate })) });

/** Why a file can't be brought in, for the person. */
export class OtioFormatError extends Error {
  override name = 'OtioFormatError';
}

/** The timeline that a file holds. Everything in it that is read here has its shape. */
export function parseOtio(contents: string): OtioTimeline {
  let stored: unknown;
  try {
    stored = JSON.parse(contents);
  } catch (error) {
    throw new OtioFormatError(t('Not an OTIO file: {reason}', { reason: (error as Error).message }));
  }
  if (!isRecord(stored) || typeof stored.OTIO_SCHEMA !== 'string' || !isA(stored as { OTIO_SCHEMA: string }, 'Timeline')) {
    throw new OtioFormatError(t('Not an OTIO timeline (expected a Timeline at the top).'));
  }
  const fault = isTooDeep(stored) ? 'tracks' : timeline(stored);
  if (fault !== null) throw new OtioFormatError(t('This timeline is damaged: {place} can’t be read.', { place: fault }));
  return stored as OtioTimeline;
}
