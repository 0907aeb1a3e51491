/*
 * Describes the preference pages as data: a table of rows for a section, which the dialog hands to
 * `Form` together with that section's values. Choices and ranges come from `PREFERENCE_LIMITS`,
 * while this code adds the words, units and steps. Where objects are spread into a row, the later
 * one wins, so the order of limits, number style and single overrides matters. A row with `idle`
 * is a setting that is kept although the program doesn't follow it, and the text says what happens
 * instead. Labels are translated once, when the module loads.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { PREFERENCE_LIMITS } from '../../../../src/core/project/preferenceLimits';
import type { Preferences } from '../../../../src/core/project/preferences';
import { NumberField } from '../../../ui';
import type { FormRows } from '../../controls';
import { hertz } from '../../core/project/sequenceOptions';
import { playbackResolutionLabels } from '../../core/state/monitorChoices';
import { FFMPEG_FACTS, INSTALLED_MEMORY, PROJECT_RENDERER } from './facts';

/**
 * Ties a table to one section, so that its rows are checked against the fields of that section.
 */
type Rows<Section extends keyof Preferences> = FormRows<Preferences[Section]>;

const LIMITS = PREFERENCE_LIMITS;

/** What is offered, in its order, with words for each. */
const named = <Value extends string | number>(values: readonly Value[], labels: Readonly<Record<Value, string>>) =>
  values.map((value) => ({ value, label: labels[value] }));

/**
 * Carries no `step`, so a step that the limits may give survives the spread.
 */
const WHOLE = { precision: 0 };
/**
 * The single decimal goes with the step: from 1 the next value is 1.1, which whole numbers could
 * not show.
 */
const TENTHS = { step: 0.1, precision: 1, unit: ' s' };
/**
 * For longer times, where half a second is fine enough: 2, 2.5, 3.
 */
const HALVES = { step: 0.5, precision: 1, unit: ' s' };
/**
 * The blank stands outside the translated word, so the same entry "frames" also serves the unit
 * choice in `GENERAL_ROWS`.
 */
const FRAMES = { ...WHOLE, unit: ` ${t('frames')}` };
const PERCENT = { ...WHOLE, unit: '%' };
/**
 * For settings that do work, but not before a restart; `idle` is for those that are not followed.
 */
const NEXT_TIME = { hint: t('This changes the next time you open the app.') };

/**
 * The video transition puts two fields on one line because the number means nothing without its
 * unit: 30 may be frames or seconds. For that reason it has no fixed `unit`, unlike the audio
 * transition, which is in seconds with steps of 0.1. The last box, `showQuickstartDialog`, does
 * more than be stored: when it changes, the dialog also tells the main process whether the tour
 * counts as done.
 */
export const GENERAL_ROWS: Rows<'general'> = [
  {
    control: 'choice', field: 'atStartupOpen', label: t('At startup, open'), name: t('At startup'),
    options: named(LIMITS.general.atStartupOpen, { home: t('Home screen'), 'most-recent': t('Most recent project') }),
  },
  { control: 'checkbox', field: 'showHomeOnStartup', label: t('Show Home when no project is open') },
  null,
  {
    label: t('Video transition default duration'),
    line: [
      { control: 'number', field: 'videoTransitionDefaultDuration', label: t('Video transition default duration'), ...LIMITS.general.videoTransitionDefaultDuration },
      {
        control: 'choice', field: 'videoTransitionDefaultDurationUnit', label: t('Unit'),
        options: named(LIMITS.general.videoTransitionDefaultDurationUnit, { frames: t('frames'), seconds: t('seconds') }),
      },
    ],
  },
  {
    control: 'number', field: 'audioTransitionDefaultDuration', label: t('Audio transition default duration'),
    ...LIMITS.general.audioTransitionDefaultDuration, ...TENTHS,
  },
  { control: 'number', field: 'stillImageDefaultDuration', label: t('Still image default duration'), ...LIMITS.general.stillImageDefaultDuration, ...HALVES },
  null,
  {
    control: 'choice', field: 'timelinePlaybackAutoScroll', label: t('Timeline playback auto-scroll'), name: t('Auto-scroll'),
    options: named(LIMITS.general.timelinePlaybackAutoScroll, {
      'no-scroll': t('No Scroll'), 'page-scroll': t('Page Scroll'), 'smooth-scroll': t('Smooth Scroll'),
    }),
  },
  {
    control: 'choice', field: 'timelineMouseScrolling', label: t('Timeline mouse scrolling'), name: t('Mouse scrolling'),
    options: named(LIMITS.general.timelineMouseScrolling, { horizontal: t('Horizontal'), vertical: t('Vertical') }),
  },
  null,
  { control: 'checkbox', field: 'renderAudioWhenRenderingVideo', label: t('Render audio when rendering video') },
  { control: 'checkbox', field: 'defaultScaleToFrameSize', label: t('Default scale to frame size') },
  {
    control: 'checkbox', field: 'setToFrameSizeRetainsAlpha', label: t('Set to frame size retains alpha'),
    idle: t('Pictures always keep their transparency.'),
  },
  { control: 'checkbox', field: 'showQuickstartDialog', label: t('Show the guided tour for new installs') },
];

/**
 * The `reset` values are written here and not taken from the limits, so whoever changes a range
 * must see that 50 or 100 still lies within it. UI scale carries the hint about the next start,
 * font scale does not. The theme is applied by the dialog after saving, not while it is being
 * chosen.
 */
export const APPEARANCE_ROWS: Rows<'appearance'> = [
  {
    control: 'choice', field: 'theme', label: t('Theme'),
    options: named(LIMITS.appearance.theme, { dark: t('Dark'), light: t('Light'), system: t('Match system') }),
  },
  { control: 'slider', field: 'brightness', label: t('Brightness'), ...LIMITS.appearance.brightness, ...WHOLE, reset: 50 },
  { control: 'color', field: 'highlightColor', label: t('Highlight colour') },
  null,
  {
    control: 'slider', field: 'uiScale', label: t('UI scale'), ...LIMITS.appearance.uiScale, ...PERCENT, reset: 100,
    ...NEXT_TIME,
  },
  { control: 'slider', field: 'fontScale', label: t('Font scale'), ...LIMITS.appearance.fontScale, ...PERCENT, reset: 100 },
  null,
  { control: 'checkbox', field: 'showToolTips', label: t('Show tool tips') },
  { control: 'checkbox', field: 'reducedMotion', label: t('Reduce motion') },
];

/**
 * The largest preview takes `WHOLE` and its own unit, since tenths of a second are of no use
 * there. The minimum channels go without `named`: their limits entry is used as the options
 * directly, so it must already have the shape that a choice takes. The channel mapping does use
 * `named`, whose labels must cover each value in the limits; a value added there without a word
 * here fails type checking.
 */
export const AUDIO_ROWS: Rows<'audio'> = [
  {
    control: 'number', field: 'automatchTime', label: t('Automatch time'), ...LIMITS.audio.automatchTime, ...TENTHS,
    idle: t('Faders stay where they are let go.'),
  },
  {
    control: 'number', field: 'largestAudioPreviewDuration', label: t('Largest audio preview'), ...LIMITS.audio.largestAudioPreviewDuration, ...WHOLE, unit: ' s',
    idle: t('Sound of any length is mixed while it plays.'),
  },
  {
    control: 'choice', field: 'minimumNumberOfAudioChannels', label: t('Minimum audio channels'), name: t('Minimum channels'),
    options: LIMITS.audio.minimumNumberOfAudioChannels,
    idle: t('Sounds have as many channels as their file.'),
  },
  {
    control: 'choice', field: 'audioChannelMappingPreset', label: t('Channel mapping preset'), name: t('Channel mapping'),
    options: named(LIMITS.audio.audioChannelMappingPreset, {
      'use-file-channels': t('Use file channels'), mono: t('Mono'), stereo: t('Stereo'), adaptive: t('Adaptive'),
    }),
  },
  null,
  { control: 'checkbox', field: 'playAudioWhileScrubbing', label: t('Play audio while scrubbing') },
  { control: 'checkbox', field: 'linearKeyframeThinning', label: t('Linear keyframe thinning') },
  { control: 'checkbox', field: 'automaticAudioWaveformGeneration', label: t('Generate audio waveforms automatically') },
];

/**
 * Shared by the rows that would pick a device or its rate. The buffer size goes without it,
 * because that setting is followed, as the note at the end of the page says.
 */
const systemDevice = { idle: t('Sound goes through the device that the system has chosen.') };

/**
 * Buffer size and sample rate keep plain numbers as their values and format just the label: 512
 * would be offered as "512 samples" and stored as 512. The labels are made from the limits by
 * `map`, so a new size or rate there appears here without further work.
 */
export const AUDIO_HARDWARE_ROWS: Rows<'audioHardware'> = [
  { control: 'text', field: 'deviceClass', label: t('Device class'), ...systemDevice },
  { control: 'text', field: 'defaultOutput', label: t('Default output'), ...systemDevice },
  { control: 'text', field: 'defaultInput', label: t('Default input'), ...systemDevice },
  {
    control: 'choice', field: 'bufferSizeSamples', label: t('Buffer size'),
    options: LIMITS.audioHardware.bufferSizeSamples.map((value) => ({ value, label: t('{n} samples', { n: String(value) }) })),
  },
  {
    control: 'choice', field: 'sampleRate', label: t('Sample rate'), ...systemDevice,
    options: LIMITS.audioHardware.sampleRate.map((value) => ({ value, label: hertz(value) })),
  },
  null,
  { note: t('Playback runs through the Web Audio device the OS reports; latency follows the buffer size.') },
];

/**
 * Nothing in the table ties the interval or the number of versions to `enabled`, so both can be
 * set while automatic saving is off. Interval and versions are whole numbers; the unit `min` is a
 * fixed text and isn't translated.
 */
export const AUTO_SAVE_ROWS: Rows<'autoSave'> = [
  { control: 'checkbox', field: 'enabled', label: t('Automatically save projects') },
  { control: 'number', field: 'intervalMinutes', label: t('Interval'), ...LIMITS.autoSave.intervalMinutes, ...WHOLE, unit: ' min' },
  { control: 'number', field: 'maximumVersions', label: t('Maximum versions'), ...LIMITS.autoSave.maximumVersions, ...WHOLE },
  null,
  { control: 'checkbox', field: 'saveNextToProject', label: t('Save backup projects next to the project file') },
  { control: 'checkbox', field: 'saveBackupOnSave', label: t('Also save a backup each time I save') },
];

/**
 * This renderer is the application's choice; a project may override it in its own settings.
 * `PROJECT_RENDERER` is a single row and `FFMPEG_FACTS` a list, hence the spread of the latter.
 * For the VRAM budget, `step: 128` has to follow the limits and `WHOLE` to win over any step in
 * them; the reset value 2048 is 16 such steps. The blank in ` MB` belongs to the translation key,
 * so it must stay the same in both places.
 */
export const GRAPHICS_ROWS: Rows<'graphics'> = [
  PROJECT_RENDERER,
  {
    control: 'choice', field: 'renderer', label: t('Renderer'),
    options: named(LIMITS.graphics.renderer, { gpu: t('Playback engine — graphics card'), software: t('Playback engine — processor only') }),
  },
  { control: 'slider', field: 'vramBudgetMb', label: t('Preview VRAM budget'), ...LIMITS.graphics.vramBudgetMb, ...WHOLE, step: 128, unit: t(' MB'), reset: 2048 },
  null,
  { control: 'checkbox', field: 'enableHardwareDecoding', label: t('Enable hardware accelerated decoding') },
  {
    control: 'checkbox', field: 'enableHardwareEncoding', label: t('Enable hardware accelerated encoding'),
    idle: t('The processor encodes films: it makes smaller files of the same quality.'),
  },
  { control: 'checkbox', field: 'highQualityPlayback', label: t('High quality playback'), idle: t('The playback resolution of each monitor decides.') },
  null,
  ...FFMPEG_FACTS,
];

/**
 * The timebase takes neither `WHOLE` nor a step here, so its precision is left to the limits:
 * frame rates need not be whole, 23.976 for one. The two rows on scaling are separate settings:
 * `defaultMediaScaling` chooses one of three ways, while the box below concerns larger sequences
 * alone.
 */
export const MEDIA_ROWS: Rows<'media'> = [
  {
    control: 'number', field: 'indeterminateMediaTimebase', label: t('Indeterminate media timebase'),
    ...LIMITS.media.indeterminateMediaTimebase, unit: ` ${t('fps')}`,
  },
  {
    control: 'choice', field: 'timecodeOverrides', label: t('Timecode'),
    options: named(LIMITS.media.timecodeOverrides, { 'use-media-source': t('Use media source'), 'start-at-00': t('Start at 00:00:00:00') }),
  },
  {
    control: 'choice', field: 'defaultMediaScaling', label: t('Default media scaling'),
    options: named(LIMITS.media.defaultMediaScaling, {
      none: t('None'), 'scale-to-frame-size': t('Scale to frame size'), 'set-to-frame-size': t('Set to frame size'),
    }),
  },
  null,
  { control: 'checkbox', field: 'scaleLargerSequencesToFrameSize', label: t('Scale larger sequences to frame size') },
  { control: 'checkbox', field: 'writeXmpIdToFiles', label: t('Write clip IDs to file metadata'), idle: t('Your original files are never changed.') },
  { control: 'checkbox', field: 'automaticallyGenerateProxies', label: t('Generate proxies on import') },
];

/**
 * Days and gigabytes each matter to one way of management, `remove-older-than-days` and
 * `limit-size`, yet both rows stand there whatever is chosen, so a number survives switching to
 * the other way and back. The one-item `line` lets the row be headed "Management" while the
 * control itself is labelled "Cache management".
 */
export const MEDIA_CACHE_ROWS: Rows<'mediaCache'> = [
  { control: 'path', field: 'cacheLocation', label: t('Cache location'), browse: { kind: 'folder', title: t('Media cache') } },
  {
    label: t('Management'),
    line: [{
      control: 'choice', field: 'automaticCacheManagement', label: t('Cache management'),
      options: named(LIMITS.mediaCache.automaticCacheManagement, {
        'remove-older-than-days': t('Delete files older than…'), 'limit-size': t('Limit the cache size'), off: t('Off'),
      }),
    }],
  },
  { control: 'number', field: 'removeOlderThanDays', label: t('Delete after'), ...LIMITS.mediaCache.removeOlderThanDays, ...WHOLE, unit: ` ${t('days')}` },
  { control: 'number', field: 'maximumCacheSizeGb', label: t('Maximum size'), ...LIMITS.mediaCache.maximumCacheSizeGb, ...WHOLE, unit: t(' GB') },
];

/**
 * The installed memory comes first as a fact to read, so that the gigabytes to reserve can be
 * judged against it.
 */
export const MEMORY_ROWS: Rows<'memory'> = [
  INSTALLED_MEMORY,
  {
    control: 'number', field: 'ramReservedForOtherApplicationsGb', label: t('RAM reserved for other apps'),
    ...LIMITS.memory.ramReservedForOtherApplicationsGb, ...WHOLE, unit: t(' GB'),
  },
  {
    control: 'choice', field: 'optimizeRenderingFor', label: t('Optimise rendering for'), name: t('Optimise rendering'),
    options: named(LIMITS.memory.optimizeRenderingFor, { performance: t('Performance'), memory: t('Memory') }),
  },
];

/**
 * Preroll and postroll are seconds in steps of 0.5, whereas the long step is a whole number of
 * frames, so the two styles must not be exchanged. Playing and paused monitors share one list of
 * resolutions, and both defaults take effect at the next start.
 */
export const PLAYBACK_ROWS: Rows<'playback'> = [
  { control: 'number', field: 'preroll', label: t('Preroll'), ...LIMITS.playback.preroll, ...HALVES },
  { control: 'number', field: 'postroll', label: t('Postroll'), ...LIMITS.playback.postroll, ...HALVES },
  { control: 'number', field: 'stepForwardBackMany', label: t('Step forward/back many'), ...LIMITS.playback.stepForwardBackMany, ...FRAMES },
  null,
  { control: 'choice', field: 'defaultPlaybackResolution', label: t('Default playback resolution'), name: t('Playback resolution'), options: playbackResolutionLabels, ...NEXT_TIME },
  { control: 'choice', field: 'defaultPausedResolution', label: t('Default paused resolution'), name: t('Paused resolution'), options: playbackResolutionLabels, ...NEXT_TIME },
];

/**
 * `as const` keeps `kind` as exactly "stereo" or "mono"; as a plain string it could not index the
 * limits and the track counts below. A further kind needs an entry in both.
 */
const TRACK_KINDS = [
  { kind: 'stereo', label: t('Default audio tracks (stereo)') }, { kind: 'mono', label: t('Default audio tracks (mono)') },
] as const;

/**
 * These rows draw themselves because the count lies one level deeper than a `field` reaches:
 * `defaultAudioTracks.mono`, not a field of the section. The declared return type gives `draw` its
 * parameter types.
 */
export const TIMELINE_ROWS: Rows<'timeline'> = [
  ...TRACK_KINDS.map(({ kind, label }): Rows<'timeline'>[number] => ({
    label,
    // The other counts are copied along, as `change` replaces `defaultAudioTracks` as a whole:
    // from 3 stereo and 1 mono, setting mono to 2 gives 3 and 2. Without the copy stereo would be
    // lost. Rounding keeps a track count whole even if 2.6 is committed, which becomes 3.
    draw: ({ defaultAudioTracks }, change) => (
      <NumberField
        label={label} width={72} {...LIMITS.timeline.defaultAudioTracks[kind]} {...WHOLE} value={defaultAudioTracks[kind]}
        onCommit={(count) => change({ defaultAudioTracks: { ...defaultAudioTracks, [kind]: Math.round(count) } })}
      />
    ),
  })),
  null,
  { control: 'checkbox', field: 'showClipMismatchWarningDialog', label: t('Show clip mismatch warning') },
  { control: 'checkbox', field: 'snapPlayheadInTimelineWhenSnapIsOn', label: t('Snap the playhead when snapping is on') },
  { control: 'checkbox', field: 'playAfterRenderingPreviews', label: t('Play after rendering previews') },
  { control: 'checkbox', field: 'showAudioTimeUnits', label: t('Show audio time units') },
  {
    control: 'checkbox', field: 'clipsOverlapWhenDragging', label: t('Allow clips to overlap when dragging'),
    idle: t('A track shows one clip at a time: what lies under a dragged one is overwritten, or moves.'),
  },
];

/**
 * Offsets count frames, while the dynamic preroll and postroll are seconds in steps of 0.5. Those
 * two are fields of their own and independent of the preroll and postroll on the Playback page,
 * though they look alike.
 */
export const TRIM_ROWS: Rows<'trim'> = [
  { control: 'number', field: 'largeTrimOffsetFrames', label: t('Large trim offset'), ...LIMITS.trim.largeTrimOffsetFrames, ...FRAMES },
  {
    control: 'number', field: 'audioTrimOffsetFrames', label: t('Audio trim offset'), ...LIMITS.trim.audioTrimOffsetFrames, ...FRAMES,
    idle: t('Sound is trimmed together with its picture.'),
  },
  null,
  { control: 'checkbox', field: 'focusFollowsTrimSelection', label: t('Focus follows the trim selection') },
  { control: 'checkbox', field: 'showDetailedTooltips', label: t('Show detailed trim tooltips') },
  null,
  { control: 'number', field: 'dynamicTrimmingPreroll', label: t('Dynamic trimming preroll'), ...LIMITS.trim.dynamicTrimmingPreroll, ...HALVES },
  { control: 'number', field: 'dynamicTrimmingPostroll', label: t('Dynamic trimming postroll'), ...LIMITS.trim.dynamicTrimmingPostroll, ...HALVES },
];
