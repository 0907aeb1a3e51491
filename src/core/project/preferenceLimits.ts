/*
 * Holds, as plain data, the bounds of those preferences for which the kind of value alone says too
 * little. The table is nested like the preferences themselves, so a reader can go down both by the
 * same keys. A leaf is a number range, a list of choices or a pattern, and a preference without a
 * leaf has no limit here. Nothing in it tests or corrects a value; that is up to whoever reads the
 * table.
 */
import type { Preferences } from './preferences';

export interface NumberRange {
  min: number;
  max: number;
}

/**
 * The brackets keep a union together: 'dark' | 'light' gives one list that may hold both, not a
 * choice between two lists. Switches and lists come out as `never`, so a limit for them doesn't
 * compile, and neither does one for a field that the preferences lack.
 */
type Limits<Value> = [Value] extends [number] ? NumberRange | readonly Value[]
  : [Value] extends [string] ? readonly Value[] | RegExp
    : [Value] extends [boolean | readonly unknown[]] ? never
      : { readonly [Field in keyof Value]?: Limits<Value[Field]> };

/**
 * Only builds the pair; the unit is that of the field, so 1 to 120 means minutes for
 * `intervalMinutes`. The `between` of shape.ts returns a test instead.
 */
const between = (min: number, max: number): NumberRange => ({ min, max });

/** An absolute path, on any system. */
const FOLDER = /^(\/|[a-z]:[\\/]|\\\\)/i;

/**
 * Shared by playback and pause. Without `as const` the entries would be any text, and the table
 * would no longer satisfy `Limits`.
 */
const RESOLUTIONS = ['1', '1/2', '1/4', '1/8', '1/16'] as const;

/** What a preference may hold beside a value of its kind: from and to which number, or which of a few. Forms offer the same. */
export const PREFERENCE_LIMITS = {
  general: {
    atStartupOpen: ['home', 'most-recent'],
    videoTransitionDefaultDuration: between(1, 600),
    videoTransitionDefaultDurationUnit: ['frames', 'seconds'],
    audioTransitionDefaultDuration: between(0.1, 30),
    stillImageDefaultDuration: between(0.1, 120),
    timelinePlaybackAutoScroll: ['no-scroll', 'page-scroll', 'smooth-scroll'],
    timelineMouseScrolling: ['horizontal', 'vertical'],
  },
  appearance: {
    theme: ['dark', 'light', 'system'],
    brightness: between(0, 100),
    highlightColor: /^(#[0-9a-f]{6})?$/i,
    uiScale: between(80, 160),
    fontScale: between(80, 150),
  },
  audio: {
    automatchTime: between(0, 10),
    largestAudioPreviewDuration: between(10, 3600),
    minimumNumberOfAudioChannels: [1, 2, 4, 8],
    audioChannelMappingPreset: ['use-file-channels', 'mono', 'stereo', 'adaptive'],
  },
  audioHardware: {
    bufferSizeSamples: [128, 256, 512, 1024, 2048],
    sampleRate: [44_100, 48_000, 96_000],
  },
  autoSave: {
    intervalMinutes: between(1, 120),
    maximumVersions: between(1, 200),
  },
  graphics: {
    renderer: ['gpu', 'software'],
    vramBudgetMb: between(256, 8192),
  },
  media: {
    indeterminateMediaTimebase: between(1, 120),
    timecodeOverrides: ['use-media-source', 'start-at-00'],
    defaultMediaScaling: ['none', 'scale-to-frame-size', 'set-to-frame-size'],
  },
  mediaCache: {
    cacheLocation: FOLDER,
    automaticCacheManagement: ['remove-older-than-days', 'limit-size', 'off'],
    removeOlderThanDays: between(1, 365),
    maximumCacheSizeGb: between(1, 2000),
  },
  memory: {
    ramReservedForOtherApplicationsGb: between(1, 64),
    optimizeRenderingFor: ['performance', 'memory'],
  },
  playback: {
    preroll: between(0, 10),
    postroll: between(0, 10),
    stepForwardBackMany: between(1, 60),
    defaultPlaybackResolution: RESOLUTIONS,
    defaultPausedResolution: RESOLUTIONS,
  },
  timeline: {
    defaultAudioTracks: { stereo: between(0, 32), mono: between(0, 32) },
  },
  trim: {
    largeTrimOffsetFrames: between(1, 60),
    audioTrimOffsetFrames: between(0, 60),
    dynamicTrimmingPreroll: between(0, 10),
    dynamicTrimmingPostroll: between(0, 10),
  },
} as const satisfies Limits<Preferences>;
