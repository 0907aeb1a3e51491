/*
 * Builds the complete default preferences and lays stored ones over them. The default object is
 * also the source of the types: `Preferences` and `AutoSaveSettings` are inferred from what the
 * functions return, so a field added there is at once part of the type, and `PREFERENCE_LIMITS` is
 * checked against it. On reading, `mergePreferences` makes fresh defaults and `merge` goes down
 * both trees together, the stored value winning wherever there is one. Old files thereby gain new
 * fields, and sections unknown here are kept.
 */
import { markMessage } from '../../../packages/app-core/i18n/translator';
import { DEFAULT_LABELS } from '../model/labels';
import { isRecord } from './shape';

/** The pages of the preferences dialog; English, translated where they are shown. */
export const PREFERENCE_PAGES = [
  markMessage('General'), markMessage('Appearance'), markMessage('Audio'), markMessage('Audio Hardware'),
  markMessage('Auto Save'), markMessage('Control Surface'), markMessage('Graphics'), markMessage('Labels'),
  markMessage('Media'), markMessage('Media Cache'), markMessage('Memory'), markMessage('Playback'),
  markMessage('Timeline'), markMessage('Trim'),
] as const;

/**
 * An entry of `controlSurface.devices`. That list starts empty, so the cast beside it is what
 * tells the compiler of this type. As lists are merged whole, a stored list of devices replaces
 * the default one, and its entries are not completed field by field.
 */
export interface ControlSurfaceDevice {
  id: string;
  name: string;
  protocol: 'mackie' | 'eucon' | 'hui' | 'midi';
  input: string;
  output: string;
}

/**
 * Follows the function below, so a setting is added there and not here.
 */
export type AutoSaveSettings = ReturnType<typeof defaultAutoSave>;

/**
 * Apart from the other sections so that its type has a name of its own. The numbers have to stay
 * within `PREFERENCE_LIMITS`: 15 lies in 1 to 120 minutes, 20 in 1 to 200 versions. The compiler
 * checks the kind of a limit there, but not whether a default keeps to it.
 */
export function defaultAutoSave() {
  return { enabled: true, intervalMinutes: 15, maximumVersions: 20, saveNextToProject: false, saveBackupOnSave: false };
}

/** The advanced editor's preferences, one section a page. A stored section may be null: readers guard against it. */
export type Preferences = ReturnType<typeof defaultPreferences>;

type TimeUnit = 'frames' | 'seconds';
type AutoScroll = 'no-scroll' | 'page-scroll' | 'smooth-scroll';
/**
 * The same five as `RESOLUTIONS` in preferenceLimits.ts. One added only there doesn't compile; one
 * added only here does, but is then missing from the limits.
 */
type PlaybackResolution = '1' | '1/2' | '1/4' | '1/8' | '1/16';

/**
 * No return type is declared, as `Preferences` is taken from this one. The casts matter for that:
 * without them 'gpu' would be typed as any text, and the limits could not be held to the few
 * choices. Each call builds new objects, labels included, so a caller may change its result. The
 * folder is joined with a slash: '/u/Scratch' gives '/u/Scratch/MediaCache'. Two fields start with
 * the same database path but are separate values, and changing one leaves the other.
 */
export function defaultPreferences(scratchRoot = '.') {
  return {
    general: {
      startupScreen: 'home',
      showHomeOnStartup: true,
      atStartupOpen: 'home' as 'home' | 'most-recent',
      mediaStartTime: '00:00:00:00',
      videoTransitionDefaultDuration: 25,
      videoTransitionDefaultDurationUnit: 'frames' as TimeUnit,
      /** Seconds. */
      audioTransitionDefaultDuration: 1,
      stillImageDefaultDuration: 5,
      stillImageDefaultDurationUnit: 'seconds' as TimeUnit,
      timelinePlaybackAutoScroll: 'smooth-scroll' as AutoScroll,
      timelineMouseScrolling: 'horizontal' as 'horizontal' | 'vertical',
      renderAudioWhenRenderingVideo: true,
      defaultScaleToFrameSize: false,
      setToFrameSizeRetainsAlpha: true,
      /** What opening a bin does. */
      bins: { doubleClick: 'open-in-place', ctrlClick: 'open-in-new-tab', altClick: 'open-in-place' },
      showQuickstartDialog: true,
    },
    appearance: {
      theme: 'system' as 'dark' | 'light' | 'system',
      /** 0 to 100. */
      brightness: 50,
      /** "#rrggbb"; empty: the theme's own. */
      highlightColor: '',
      /** Percent. */
      uiScale: 100,
      fontScale: 100,
      showToolTips: true,
      reducedMotion: false,
    },
    audio: {
      /** Seconds. */
      automatchTime: 1,
      largestAudioPreviewDuration: 120,
      minimumNumberOfAudioChannels: 2,
      audioChannelMappingPreset: 'use-file-channels' as 'use-file-channels' | 'mono' | 'stereo' | 'adaptive',
      playAudioWhileScrubbing: true,
      linearKeyframeThinning: true,
      mute: { inputDuringTimelineRecording: true },
      defaultTrackFormatMono: 'stereo',
      automaticAudioWaveformGeneration: true,
    },
    audioHardware: {
      deviceClass: 'System Default',
      defaultOutput: 'System Default',
      defaultInput: 'System Default',
      bufferSizeSamples: 512,
      sampleRate: 48_000,
      latencyMs: 10,
      exclusiveMode: false,
    },
    autoSave: defaultAutoSave(),
    controlSurface: { devices: [] as ControlSurfaceDevice[] },
    graphics: {
      /** Draws frames unless the project says otherwise. */
      renderer: 'gpu' as 'gpu' | 'software',
      vramBudgetMb: 2048,
      enableHardwareDecoding: true,
      enableHardwareEncoding: true,
      highQualityPlayback: false,
    },
    labels: {
      labels: DEFAULT_LABELS.map((label) => ({ ...label })),
      /** Label ids of new items by kind. */
      defaults: {
        Bin: 'yellow',
        Sequence: 'forest',
        Video: 'violet',
        Audio: 'caribbean',
        Movie: 'iris',
        Still: 'rose',
        'Adjustment Layer': 'blue',
        Graphic: 'magenta',
      },
    },
    media: {
      mediaCacheDatabase: `${scratchRoot}/MediaCacheDB`,
      /** Frames a second, of media without a rate. */
      indeterminateMediaTimebase: 25,
      writeXmpIdToFiles: false,
      enableClipAndXmpMetadataLinking: true,
      /** Seconds. */
      growingFilesRefreshInterval: 5,
      timecodeOverrides: 'use-media-source' as 'use-media-source' | 'start-at-00',
      scaleLargerSequencesToFrameSize: true,
      defaultMediaScaling: 'none' as 'none' | 'scale-to-frame-size' | 'set-to-frame-size',
      automaticallyGenerateProxies: false,
      proxyPreset: 'proxy-h264-low',
    },
    mediaCache: {
      cacheLocation: `${scratchRoot}/MediaCache`,
      cacheDatabaseLocation: `${scratchRoot}/MediaCacheDB`,
      automaticCacheManagement: 'remove-older-than-days' as 'remove-older-than-days' | 'limit-size' | 'off',
      removeOlderThanDays: 90,
      maximumCacheSizeGb: 10,
    },
    memory: {
      installedRamGb: 16,
      ramReservedForOtherApplicationsGb: 6,
      optimizeRenderingFor: 'performance' as 'performance' | 'memory',
    },
    playback: {
      /** Seconds. */
      preroll: 2,
      postroll: 2,
      /** Frames. */
      stepForwardBackMany: 5,
      audioDevice: 'System Default',
      videoDevice: 'Monitor',
      defaultPlaybackResolution: '1/2' as PlaybackResolution,
      defaultPausedResolution: '1' as PlaybackResolution,
      pauseMediaEncoderWhenPlaying: true,
    },
    timeline: {
      videoTransitionDefaultDurationFrames: 25,
      audioTransitionDefaultDurationSeconds: 1,
      stillImageDefaultDurationSeconds: 5,
      timelinePlaybackAutoScroll: 'smooth-scroll' as AutoScroll,
      defaultAudioTracks: { mono: 0, stereo: 3 },
      showClipMismatchWarningDialog: true,
      snapPlayheadInTimelineWhenSnapIsOn: true,
      playAfterRenderingPreviews: false,
      showAudioTimeUnits: false,
      clipsOverlapWhenDragging: false,
    },
    trim: {
      /** Frames. */
      largeTrimOffsetFrames: 5,
      audioTrimOffsetFrames: 0,
      focusFollowsTrimSelection: true,
      showDetailedTooltips: true,
      /** Seconds. */
      dynamicTrimmingPreroll: 2,
      dynamicTrimmingPostroll: 2,
    },
    /** How the person docked panels, by workspace. Whoever reads a layout checks it. */
    workspaces: {} as Record<string, unknown>,
    /** Paths of media that were imported last, newest first. */
    imports: { recent: [] as string[] },
  };
}

/** What was stored, with today's defaults for whatever it lacks. Lists are taken whole, and no value is tested. */
export function mergePreferences(stored: unknown, scratchRoot = '.'): Preferences {
  // The cast is a promise to the compiler only: a text stored where a number belongs comes through
  // as text. Lists and unknown sections in the result are the very objects of `stored`, not
  // copies.
  return merge(defaultPreferences(scratchRoot), stored) as Preferences;
}

/**
 * With { trim: { largeTrimOffsetFrames: 10 } } stored, both sides are records at the top and again
 * at `trim`, so it goes down twice; there 10 replaces 5, and the other trim fields keep their
 * defaults.
 */
function merge(base: unknown, overlay: unknown): unknown {
  // Only undefined counts as lacking. A stored null goes on to the next line and replaces the
  // default, even that of a whole section.
  if (overlay === undefined) return base;
  // A list is no record, so one stored label replaces all default labels. A key without a default
  // has an undefined base and is taken over as it is.
  if (!isRecord(overlay) || !isRecord(base)) return overlay;
  // Copied so that `base` stays as it was; sections that the overlay doesn't name are still shared
  // with it.
  const merged = { ...base };
  // Goes by the stored keys, since those found only in the defaults are already in the copy.
  for (const [key, value] of Object.entries(overlay)) merged[key] = merge(base[key], value);
  return merged;
}
