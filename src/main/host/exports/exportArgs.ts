import { inputArgs } from '../../../../packages/app-core/media/inputArgs';
import type { ExportFormat } from '../../../core/export/exportFormats';
import { formatById, hasPicture, hasSound } from '../../../core/export/exportFormats';
import type { ToneStretch } from '../../../core/export/exportJob';
import type { ExportEffects, ExportSettings } from '../../../core/export/exportSettings';
import type { SentPixels } from '../../../core/export/pictures';
import { outputSize } from '../../../core/export/pictures';
import { colorFilter } from './colorTags';
import { buildPictureArgs, buildSoundArgs, fps } from './encoderArgs';
import type { Loudness } from './loudness';
import { LOUDNESS_METER } from './loudness';
import { metadataArgs } from './metadataArgs';
import type { SentPictures } from './videoFilters';
import { buildVideoFilters, placeOf } from './videoFilters';

/** What was gathered for one run of FFmpeg. */
export interface ExportInputs extends SentPictures {
  /** How the pictures come. Absent: "rgba". */
  pixels?: SentPixels;
  /** How many the film has. */
  pictures?: number;
  /** The mixed sound of the range. */
  audioPath?: string;
  /** Of that sound, as it will be heard, where it is to be brought to a loudness. */
  loudness?: Loudness;
  tones?: readonly ToneStretch[];
  /** Captions to embed. */
  captionPath?: string;
  overlayImagePath?: string;
}

/** How captions lie in a file, by its ending. Other files hold none. */
const CAPTION_CODECS: Readonly<Record<string, string>> = { mp4: 'mov_text', mov: 'mov_text', webm: 'webvtt' };

/** The kind of file, such as "mov". */
function containerOf({ format, muxer }: ExportSettings): string {
  const { kind, extension } = formatById(format);
  return (kind === 'video' && muxer) || extension.slice(1);
}

/** The encoder of embedded captions; nothing where the film can't hold any. */
export const captionCodecOf = (settings: ExportSettings): string | undefined => CAPTION_CODECS[containerOf(settings)];

/** What .mov calls languages that it doesn't know by their usual letters: FFmpeg looks for these, with their spaces. */
const MOV_LANGUAGES: Readonly<Record<string, string>> = {
  deu: 'ger', ell: 'gre', eus: 'baq', fas: 'per', gle: 'iri', hrv: 'hr ', isl: 'ice', msa: 'may', nld: 'dut', nno: 'nor', nob: 'nor',
  srp: 'sr ', swe: 'sve', zho: 'chi',
};

/** The language of the embedded captions, as the film has to name it. */
function languageIn(settings: ExportSettings): string {
  const { captions: { language = '' } } = settings;
  return (containerOf(settings) === 'mov' && MOV_LANGUAGES[language]) || language;
}

const mixdown = ({ audioChannels }: ExportSettings): string[] => (audioChannels === 1 ? ['pan=mono|c0=0.5*c0+0.5*c1'] : []);

/** Holds where no line-up tone sounds: that has a level of its own, and is no part of the programme. */
const besideTones = (tones: readonly ToneStretch[]): string => `'not(${tones.map(({ from, to }) => `gte(t,${from})*lt(t,${to})`).join('+')})'`;

/** The filters by which a sound is measured as it will be heard. `filters`: what is done to it before. */
export const meterFilters = (settings: ExportSettings, tones: readonly ToneStretch[] = [], filters = mixdown(settings)): string =>
  [...filters, ...tones.length > 0 ? [`aselect=${besideTones(tones)}`] : [], LOUDNESS_METER].join();

/** What FFmpeg's levelling takes at most. LUFS, dBTP, and the dB that it is driven harder: more would squash the sound. */
const LEVELLED = { loudest: -5, leastPeak: -9, harder: 1.5 };

/** The dB by which a sound meets its target as a whole, and those by which its peaks are then too high. */
function wholeGain({ effects: { loudnessNormalization } }: ExportSettings, measured?: Loudness): { gain: number; excess: number } {
  const { targetLufs = 0, truePeakDb = 0 } = loudnessNormalization ?? {};
  const gain = measured ? targetLufs - measured.lufs : NaN;
  return { gain, excess: measured ? measured.truePeak + gain - truePeakDb : Infinity };
}

/** Whether a sound meets its target just by becoming louder or quieter. */
export const isEven = (settings: ExportSettings, measured?: Loudness): boolean => wholeGain(settings, measured).excess <= 0;

/** Holds peaks down, also those between samples: it sees four times as many, and stays a little below. */
const limiter = (truePeakDb: number): string => `aresample=192000,alimiter=level=0:attack=1:limit=${(10 ** ((truePeakDb - 0.2) / 20)).toFixed(4)}`;

/**
 * A sound of known loudness becomes louder or quieter as a whole, which meets the target exactly, and single peaks are held down.
 * One whose peaks are in the way all the time is levelled as it goes, its tones with it: FFmpeg can't leave them out there.
 */
export function buildAudioFilters(settings: ExportSettings, measured?: Loudness, tones: readonly ToneStretch[] = []): string[] {
  const { enabled, targetLufs = 0, truePeakDb = 0 } = settings.effects.loudnessNormalization ?? {};
  const { gain, excess } = wholeGain(settings, measured);
  const where = tones.length > 0 ? `:enable=${besideTones(tones)}` : '';
  const harder = Math.min(LEVELLED.harder, measured?.missing ?? 0);
  const levelling = excess <= 0 || measured?.holdsPeaks
    ? [`volume=${(gain + harder).toFixed(2)}dB${where}`, ...excess > 0 ? [limiter(truePeakDb)] : []]
    : [`loudnorm=I=${Math.min(LEVELLED.loudest, targetLufs)}:TP=${Math.max(LEVELLED.leastPeak, truePeakDb)}:LRA=11:offset=${harder.toFixed(2)}:print_format=summary`];
  // Beside tones there may be silence alone, as in a leader.
  const isLevelled = enabled && (measured !== undefined || tones.length === 0);
  // First to one channel: two that are alike are 3 LU louder than that.
  return [...mixdown(settings), ...isLevelled ? levelling : []];
}

/** Bytes of pictures that may wait in memory. */
const MOST_WAITING = 2 ** 30;

/** A film of 256 colours chooses them last, when all is drawn: once for all pictures, which wait for that, or for each of them. */
function paletteFilter(settings: ExportSettings, pictures: number): string {
  const { width, height } = outputSize(settings);
  const [each, anew] = pictures * width * height * 4 > MOST_WAITING ? [':stats_mode=single', ':new=1'] : ['', ''];
  return `split[s0][s1];[s0]palettegen=max_colors=256${each}[p];[s1][p]paletteuse=dither=sierra2_4a${anew}`;
}

/** What is done to the picture, from the pictures that come in to the encoder. `image`: the input of the image that lies over them. */
function pictureRoad(settings: ExportSettings, inputs: ExportInputs, { id, kind }: ExportFormat, image?: number): string[] {
  const filters = buildVideoFilters(settings, inputs);
  const isTagged = kind === 'video' && id !== 'gif';
  const tags = colorFilter(settings.colorSpace);
  const ends = [...isTagged ? [tags] : [], ...id === 'gif' ? [paletteFilter(settings, inputs.pictures ?? 0)] : []];
  const chain = filters.length > 0 || image !== undefined ? [tags, ...filters] : [];
  if (image === undefined) return chain.length + ends.length > 0 ? ['-vf', [...chain, ...ends].join(), '-map', '0:v'] : ['-map', '0:v'];
  const { position, offsetX, offsetY, size, opacity } = settings.effects.imageOverlay!;
  const place = placeOf(position, { own: 'w', frame: 'W', margin: offsetX }, { own: 'h', frame: 'H', margin: offsetY });
  const graph = [
    `[0:v]${chain.join()}[vf]`,
    `[${image}:v]${tags},scale=iw*${(size / 100).toFixed(3)}:-1,format=rgba,colorchannelmixer=aa=${(opacity / 100).toFixed(2)}[ovl]`,
    `[vf][ovl]overlay=${place.join(':')}:format=auto[vo]`,
    ...ends.length > 0 ? [`[vo]${ends.join()}[tagged]`] : [],
  ];
  return ['-filter_complex', graph.join(';'), '-map', ends.length > 0 ? '[tagged]' : '[vo]'];
}

const isOn = (effect: ExportEffects[keyof ExportEffects]): boolean => effect?.enabled === true;

/** FFmpeg's arguments for one export. `usesStdin`: whether the pictures come through its standard input. */
export function buildFfmpegArgs(settings: ExportSettings, inputs: ExportInputs): { args: string[]; usesStdin: boolean } {
  const format = formatById(settings.format);
  const { rawWidth, rawHeight, frameRate, pixels = 'rgba', audioPath, captionPath, overlayImagePath } = inputs;
  const [usesStdin, isHeard] = [hasPicture(settings), hasSound(settings)];
  const sources: string[][] = [];
  /** Answers its number, by which the rest names it. */
  const addInput = (...input: string[]) => sources.push(input) - 1;

  if (usesStdin) {
    addInput('-f', 'rawvideo', '-pixel_format', pixels, '-video_size', `${rawWidth}x${rawHeight}`, '-framerate', fps(frameRate), '-i', 'pipe:0');
  }
  const sound = isHeard && audioPath !== undefined ? addInput('-i', audioPath) : undefined;
  const image = isOn(settings.effects.imageOverlay) && overlayImagePath !== undefined ? addInput(...inputArgs(overlayImagePath)) : undefined;
  const captionCodec = settings.captions.mode === 'embed' && captionPath !== undefined ? captionCodecOf(settings) : undefined;
  const captions = captionCodec && captionPath !== undefined ? addInput('-i', captionPath) : undefined;

  const audioFilters = isHeard ? buildAudioFilters(settings, inputs.loudness, inputs.tones) : [];
  const args = [
    '-hide_banner', '-y', '-stats_period', '0.2', ...sources.flat(),
    ...usesStdin ? pictureRoad(settings, inputs, format, image) : [],
    ...sound === undefined ? [] : ['-map', `${sound}:a`],
    ...captions === undefined ? [] : ['-map', `${captions}:s`],
    ...audioFilters.length > 0 ? ['-af', audioFilters.join()] : [],
    ...usesStdin ? buildPictureArgs(settings, format) : [],
    ...isHeard ? buildSoundArgs(settings, format) : settings.exportAudio ? [] : ['-an'],
    ...usesStdin ? [] : ['-vn'],
    ...captionCodec ? ['-c:s', captionCodec] : [],
    ...captionCodec && languageIn(settings) ? ['-metadata:s:s:0', `language=${languageIn(settings)}`] : [],
    ...metadataArgs(settings.metadata, containerOf(settings)),
    ...settings.setStartTimecode ? ['-timecode', settings.setStartTimecode] : [],
    ...settings.muxer && format.kind === 'video' ? ['-f', settings.muxer] : [],
    settings.outputPath,
  ];
  return { args, usesStdin };
}
