/*
 * Describes a stored project as a tree of shapes, built up from single values to `project`, and
 * refuses a file that doesn't fit. A shape is a function that gives null for a value that fits, or
 * else the place of a fault, where an empty text means the value itself. In `record`, the first
 * group of fields is needed and the second may be missing. `refuseDamaged` looks at the depth
 * first, then at the shapes, then at the links between fields, since each step relies on the one
 * before.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { ProjectFileError } from './projectFileError';
import type { Shape } from './shape';
import { between, each, flag, id, isRecord, isTooDeep, list, mapOf, maybe, number, positive, record, text } from './shape';

/**
 * The shapes of everything in a stored project that the editors read. Needed is what they can't do without; files of other
 * versions may lack or have more.
 */

/** Frames on a timeline. Beyond these, numbers can't tell one from the next, and whoever steps through them gets nowhere. */
const frames = between(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER);

/**
 * Both sides must be above zero, so that dividing them gives a finite, positive number: 0/1 is
 * refused.
 */
const ratio = record({ num: positive, den: positive });

/**
 * Number.isFinite converts nothing, so the text '5' counts as a text here. It also refuses
 * Infinity, which JSON.parse gives for a number such as 1e999.
 */
const isValue = (value: unknown) => Number.isFinite(value) || ['string', 'boolean'].includes(typeof value);
/**
 * A list may hold only numbers, [960, 540] for example. Null and records are faults of the value
 * itself, hence the empty text.
 */
const value: Shape = (stored) => (Array.isArray(stored) ? list(number)(stored) : isValue(stored) ? null : '');
const keyframes = list(record({ time: number, value }, { interpolation: text, ...each(list(number), 'inHandle outHandle') }));
const animated = record({ value }, { animated: flag, keyframes });
/**
 * A parameter is stored either bare, as 5, or as a record such as { value: 5, keyframes: [] }.
 * Only the record form can carry keyframes, and there `value` is needed.
 */
const param: Shape = (stored) => (isRecord(stored) ? animated(stored) : value(stored));

const mask = record({ points: list(list(number)) }, {
  ...each(text, 'id name kind'), ...each(number, 'feather opacity expansion'), inverted: flag, keyframes: mapOf(keyframes),
  matte: record({ file: text }, each(number, 'rate start count width height')),
});
export const params = mapOf(param);
const effect = record({ id: text, effectId: text, params }, { name: text, enabled: flag, masks: list(mask) });
export const effects = list(effect);
const inserts = list(maybe(effect));

const marker = record({ start: frames }, { ...each(text, 'id kind name comment color'), duration: frames });
const markers = list(marker);

const pictureFraming = record({ ...each(number, 'shape turn'), lying: record(each(list(number), 'x y window')) }, { scaling: text, zoom: number });

/**
 * Without a name and its three places in time a clip can't be laid on a track. Speed and effects
 * may be missing, because `migrateProject` fills them in; a speed that is there must have its
 * rate.
 */
const clip = record({ id: text, name: text, ...each(frames, 'start duration inPoint') }, {
  ...each(text, 'blendMode kind linkId groupId label frameScaling renderedFrom movriSound movriHeard'), ...each(id, 'itemId nestedSequenceId'),
  ...each(number, 'inFraction gainDb sourceDuration renderedShift'), ...each(flag, 'enabled lacksSound movriDuck'),
  speed: record({ rate: number }, { ...each(flag, 'reverse maintainAudioPitch'), interpolation: text }),
  effects, markers, channelMap: list(number), rampPart: record(each(number, 'from to end')), whole: record(each(number, 'before duration')),
  frameHold: record({ frame: number }, { reference: text }),
  multicam: record({ switches: list(record(each(number, 'time angle'))) }, each(number, 'angle angleCount')),
  fieldOptions: record({}, { mode: text }),
  framed: record({ from: pictureFraming }, { to: pictureFraming }),
  movriPip: record({}, { ...each(text, 'corner entrance'), size: number }),
  movriFades: record({}, each(number, 'fadeIn fadeOut')), movriLifted: record({ from: number }, { titles: list(text) }),
});

const transition = record({ id: text, effectId: text, ...each(frames, 'start duration') }, {
  ...each(text, 'trackId kind alignment side borderColor antiAliasQuality movriOut'),
  ...each(number, 'cutAt startSlider endSlider borderWidth'), ...each(flag, 'showActualSources reverse'), params,
  movriShortened: record(each(number, 'from to')),
});

const sends = list(maybe(record({}, { ...each(text, 'id submixId'), ...each(number, 'level pan'), ...each(flag, 'prefader enabled') })));
/**
 * A plain table of fields and not a shape, so that tracks, submixes and the master can each spread
 * it among their own optional fields.
 */
const bus = { ...each(text, 'channelLayout outputId automationMode'), ...each(number, 'volumeDb pan'), sends, keyframes: mapOf(keyframes) };

const track = record({ id: text, clips: list(clip) }, {
  ...bus, ...each(text, 'kind name keyframeView'), ...each(number, 'index height'),
  ...each(flag, 'targeted locked syncLock muted solo hidden recordArm'), transitions: list(transition), inserts,
});

const cue = record({ text, ...each(frames, 'start duration') }, {
  ...each(text, 'id speaker align'), styleId: id, ...each(number, 'x y'), words: list(record({ text, ...each(number, 'start duration') })),
});

/** Fewer frames a second make a film without end, more one that nobody can step through. */
export const timebase: Shape = (stored) => {
  // The ratio goes first and its fault is passed on, because the division below needs two positive
  // numbers. 30000/1001 is about 29.97 and fits; 1/1e9 is a proper ratio but far below 1, so the
  // timebase as a whole is at fault.
  const fault = ratio(stored);
  if (fault !== null) return fault;
  const { num, den } = stored as { num: number; den: number };
  return num / den >= 1 && num / den <= 1000 ? null : '';
};

/** Samples a second that Chromium plays. */
export const audioSampleRate = between(3000, 768_000);

/** Pixels along a side of a sequence's picture. */
export const frameSide = between(1, 2 ** 16);

/**
 * Settings, both track lists and the master are needed, and inside the master its inserts.
 * Submixes, markers and captions may be missing, but one that is there has to fit.
 */
export const sequence = record({
  id: text, name: text,
  settings: record({ timebase, pixelAspect: ratio, ...each(frameSide, 'frameWidth frameHeight') }, {
    ...each(text, 'editingMode fieldOrder displayFormat audioDisplayFormat previewFileFormat previewCodec workingColorSpace'),
    ...each(positive, 'previewWidth previewHeight'), audioSampleRate,
  }),
  ...each(list(track), 'videoTracks audioTracks'),
  master: record({ inserts }, bus),
}, {
  submixes: list(record({ id: text, inserts }, { ...bus, name: text })), markers,
  captionTracks: list(record({ cues: list(cue) }, {
    ...each(text, 'id name format stream language'), styleId: id, ...each(number, 'maxLineLength minDurationSeconds gapFrames lines'),
  })),
  renderedRanges: list(record({ file: text, ...each(number, 'start end') }, { hash: text })),
  ...each(frames, 'playhead inPoint outPoint workAreaStart workAreaEnd'), ...each(number, 'zoom scroll'), switchesSound: flag,
  display: record({}, { videoThumbnails: text }), splitMarks: record({}, each(number, 'videoIn videoOut audioIn audioOut')),
});

/**
 * Spread into sound and picture streams alike, as `bus` is into whatever carries sound.
 */
const stream = { ...each(text, 'codec'), ...each(number, 'index durationSeconds') };
/**
 * The list of sound streams is needed even when it is empty, while `video` may be missing, as it
 * is for a file with sound alone.
 */
const media = record({ path: text, audio: list(record({}, { ...stream, layout: text, channels: between(0, 1024), sampleRate: number })) }, {
  ...each(text, 'fileName container startTimecode createdAt fingerprint'), ...each(number, 'sizeBytes durationSeconds'),
  ...each(flag, 'still decodable'),
  video: record({}, {
    ...stream, ...each(number, 'width height bitDepth rotation'), ...each(ratio, 'frameRate pixelAspect'),
    ...each(text, 'fieldOrder colorPrimaries colorTransfer'), hasAlpha: flag,
  }),
});

const item = record({ id: text, name: text, kind: text }, {
  ...each(text, 'searchQuery tapeName color label comment proxyPath absentProxy logNote scene shot description'),
  ...each(id, 'parentId sequenceId sourceItemId graphicId captionTrackId'), ...each(list(id), 'children mergedFrom'),
  ...each(number, 'createdAt durationFrames subclipIn subclipOut rating'), ...each(flag, 'subclipHardBoundaries offline hasSilentProxy'),
  ...each(frames, 'inPoint outPoint'), ...each(positive, 'width height'), frameRate: ratio, media, markers, masterEffects: effects,
  interpret: record({}, {
    ...each(ratio, 'frameRate pixelAspect'), ...each(text, 'fieldOrder alpha vrProjection audioChannels startTimecode'), channelMap: list(number),
  }),
});

const pair = list(number);
export const textStyle = record({}, { ...each(text, 'fontFamily fontStyle align orientation'), ...each(number, 'fontSize tracking kerning leading baselineShift') });
export const appearance = record({}, {
  ...each(text, 'fillKind fillColor fillBefore backgroundColor shadowColor'),
  ...each(number, 'gradientAngle backgroundOpacity backgroundSize backgroundCornerRadius shadowOpacity shadowAngle shadowDistance shadowSize shadowBlur'),
  shadowBefore: flag, gradientStops: list(record({ color: text }, each(number, 'offset opacity'))),
  strokes: list(record({ color: text }, { width: number, alignment: text, enabled: flag })),
});
/**
 * Layers hold layers, so this shape and `layerShape` need each other. The arrow function reads
 * `layerShape` only when a layer is checked; naming the constant here directly would fail while
 * the module loads, as it has no value yet.
 */
const layer: Shape = (stored) => layerShape(stored);
const layerShape = record({ kind: text, appearance, ...each(pair, 'position anchor scale size') }, {
  ...each(text, 'id name text pathData filePath'), ...each(id, 'styleId clipItemId'), ...each(number, 'fullSize margin rotation opacity cornerRadius polygonSides'),
  textStyle, responsive: record({}, { pinTo: text }), children: list(layer), keyframes: mapOf(keyframes),
});
/**
 * Width and height may be missing: `completeGraphic` takes 1920 by 1080 then. Its walk through the
 * layers can't do without the list, which is why that is needed.
 */
export const graphic = record({ layers: list(layer) }, {
  ...each(text, 'id name movriText'), ...each(number, 'width height'), responsiveTime: record({}, each(number, 'introDuration outroDuration')),
  roll: record({}, { mode: text, ...each(number, 'preroll postroll easeIn easeOut') }),
  movri: record({}, { ...each(text, 'animIn animOut'), ...each(number, 'animInSec animOutSec madeFor') }),
});

const project = record({ id: text, name: text, rootBinId: text, items: mapOf(item), sequences: mapOf(sequence) }, {
  ...each(text, 'activeSequenceId saveDirectory'),
  settings: record({}, {
    scratchDisks: mapOf(text), ingest: record({}, each(text, 'mode primaryDestination proxyPreset transcodePreset proxyDestination')),
    labels: list(record({})), labelDefaults: mapOf(text),
  }),
  graphics: mapOf(graphic), textStyles: mapOf(record({}, { name: text, textStyle, appearance })),
  captionStyles: mapOf(record({}, {
    ...each(text, 'name fontFamily fontStyle color edgeStyle edgeColor backgroundColor align verticalAlign'),
    ...each(number, 'fontSize edgeWidth backgroundOpacity safeMarginPercent'),
  })),
  transcripts: mapOf(record({})), effectPresets: mapOf(record({ effects }, { name: text, duration: number, timebase })),
  movri: record({}, each(text, 'shape mode fit template')),
});

/** Fields that name each other: the list of media has a beginning, and sequences know their own ids. */
function lostPlace({ items, rootBinId, sequences }: Readonly<Record<string, unknown>>): string | null {
  // The casts hold only because `project` has already accepted both maps. The root must have a
  // list of children, so an item that is no bin can't take its place.
  const rootBin = (items as Record<string, unknown>)[String(rootBinId)];
  if (!isRecord(rootBin) || !Array.isArray(rootBin.children)) return 'rootBinId';
  // A sequence stored under 'a' whose own id is 'b' gives the place "sequences.a.id". Code that
  // finds it by key and code that goes by its id would otherwise mean different sequences.
  const wrong = Object.entries(sequences as Record<string, { id: unknown }>).find(([id, { id: own }]) => own !== id);
  return wrong ? `sequences.${wrong[0]}.id` : null;
}

/**
 * An empty place stands for the whole file and would leave a gap in the sentence, so the word
 * "project" fills it.
 */
export const damagedFile = (place: string): ProjectFileError => new ProjectFileError(t(
  'This project file is damaged: {place} can’t be read. Open an earlier version of it, or a backup.', { place: place || 'project' },
));

/** Refuses a stored project that could be opened only in part, or that would fail while somebody works on it. */
export function refuseDamaged(stored: unknown): void {
  // Depth comes before the shapes because some of them, such as `layer`, call themselves for what
  // lies inside. An empty text is a fault too: `??` passes on only from null, and the next line
  // compares with null, so '' is not mistaken for success.
  const fault = isTooDeep(stored) ? '' : project(stored) ?? lostPlace(stored as Readonly<Record<string, unknown>>);
  if (fault !== null) throw damagedFile(fault);
}
