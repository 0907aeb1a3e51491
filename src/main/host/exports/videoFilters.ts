import type { ExportSettings } from '../../../core/export/exportSettings';
import { hasAlpha, outputSize } from '../../../core/export/pictures';
import { roughTextWidth } from '../../../core/text/textWidth';
import type { Rational } from '../../../core/time/rational';
import { drawn, quoted } from './filterTexts';

/** What the filters know of the pictures that come in. */
export interface SentPictures {
  rawWidth: number;
  rawHeight: number;
  /** At which they are sent: the sequence's. */
  frameRate: Rational;
  /** A `.cube` file. */
  lutPath?: string;
}

/** Pixels between an overlay and the edge. */
const MARGIN = 20;

/** One side of something that stands in a frame, in FFmpeg's names, and pixels that stay free beside it. */
interface Side {
  own: string;
  frame: string;
  margin: number;
}

const edgeOf = ({ own, frame, margin }: Side, isFirst: boolean, isLast: boolean): string =>
  (isFirst ? `${margin}` : isLast ? `${frame}-${own}-${margin}` : `(${frame}-${own})/2`);

/** Where something stands, by the name of its place: its left and its upper edge. */
export const placeOf = (position: string, across: Side, down: Side): [x: string, y: string] => [
  edgeOf(across, position.endsWith('Left'), position.endsWith('Right')),
  edgeOf(down, position.startsWith('Top'), position.startsWith('Bottom')),
];

function placeOfText(position: string): string {
  const [x, y] = placeOf(position, { own: 'text_w', frame: 'w', margin: MARGIN }, { own: 'text_h', frame: 'h', margin: MARGIN });
  return `x=${x}:y=${y}`;
}

function cropFilters({ crop }: ExportSettings): string[] {
  if (!crop) return [];
  const { left, top, right, bottom } = crop;
  return left || top || right || bottom ? [`crop=iw-${left + right}:ih-${top + bottom}:${left}:${top}`] : [];
}

function fitFilters(settings: ExportSettings, size: string): string[] {
  const { scaleMode } = settings;
  const beside = scaleMode === 'scale-to-fit' && hasAlpha(settings) ? 'black@0' : 'black';
  switch (scaleMode) {
    case 'stretch-to-fill': return [`scale=${size}`];
    case 'scale-to-fill': return [`scale=${size}:force_original_aspect_ratio=increase`, `crop=${size}`];
    default: return [`scale=${size}:force_original_aspect_ratio=decrease:flags=lanczos`, `pad=${size}:(ow-iw)/2:(oh-ih)/2:${beside}`];
  }
}

/** Brings the brightest tones together, so that none is cut off. `softness`: percent. */
function rollOff(softness: number): string[] {
  if (softness <= 0) return [];
  const knee = 1 - softness / 200;
  const points = [[0, 0], [knee, knee], [(1 + knee) / 2, knee + (1 - knee) * 0.42], [1, knee + (1 - knee) * 0.7]];
  return [`curves=master='${points.map((point) => point.map((value) => value.toFixed(3)).join('/')).join(' ')}'`];
}

/** Whoever shows a GIF takes its pixels for square, and FFmpeg says of those in MXF that they are. */
const ALWAYS_SQUARE: ReadonlySet<string> = new Set(['gif', 'mxf-op1a']);

/** The filters that the picture goes through, in their order. */
export function buildVideoFilters(settings: ExportSettings, { rawWidth, rawHeight, frameRate: sent, lutPath }: SentPictures): string[] {
  const { effects: { ruzudodLook, sdrConform, timecodeOverlay, nameOverlay }, fieldOrder, pixelAspect, frameRate, setStartTimecode } = settings;
  const { width, height } = outputSize(settings);
  const filters = cropFilters(settings);
  const isOblong = pixelAspect.num !== pixelAspect.den;
  const isReshaped = rawWidth !== width || rawHeight !== height;
  // A film in another shape than the sequence's has square pixels, whatever those of the sequence are.
  if (isReshaped && isOblong) filters.push(`scale=iw*${pixelAspect.num}/${pixelAspect.den}:ih`);
  if (filters.length > 0 || isReshaped) filters.push(...fitFilters(settings, `${width}:${height}`));
  // The encoder's own conversion makes films a few frames too long.
  if (sent.num * frameRate.den !== frameRate.num * sent.den) filters.unshift(`fps=${frameRate.num}/${frameRate.den}`);
  if (ruzudodLook?.enabled && lutPath !== undefined) filters.push(`lut3d=file=${quoted(lutPath)}`);
  if (sdrConform?.enabled) {
    const { brightness, contrast, softness } = sdrConform;
    filters.push(`eq=brightness=${(brightness / 100).toFixed(3)}:contrast=${(1 + contrast / 100).toFixed(3)}`, ...rollOff(softness));
  }
  if (fieldOrder !== 'progressive') filters.push(`setfield=${fieldOrder === 'upper-first' ? 'tff' : 'bff'}`);
  if (isOblong && !isReshaped) {
    const aspect = `${pixelAspect.num}/${pixelAspect.den}`;
    filters.push(...ALWAYS_SQUARE.has(settings.format) ? [`scale=iw*${aspect}:ih`, 'setsar=1'] : [`setsar=${aspect}`]);
  }

  const look = (text: string, { size, opacity }: { size: number; opacity: number }) => {
    // Sizes follow the height: in an upright film, a long name would be cut off.
    const widest = (width - 2 * MARGIN) / Math.max(1, roughTextWidth(text, ''));
    const fontSize = Math.max(8, Math.round(Math.min(size / 100 * height * 0.08, widest)));
    return `fontsize=${fontSize}:fontcolor=white@${(opacity / 100).toFixed(2)}:box=1:boxcolor=black@0.5`;
  };
  if (timecodeOverlay?.enabled) {
    const rate = (frameRate.num / frameRate.den).toFixed(3);
    // As players read it in the file.
    const first = (setStartTimecode || '00:00:00:00').replaceAll(':', '\\:');
    filters.push(`drawtext=timecode='${first}':rate=${rate}:${look('00:00:00:00', timecodeOverlay)}:${placeOfText(timecodeOverlay.position)}`);
  }
  if (nameOverlay?.enabled) {
    const { prefix, text } = nameOverlay;
    const name = prefix ? `${prefix} ${text}` : text;
    filters.push(`drawtext=text=${drawn(name)}:${look(name, nameOverlay)}:${placeOfText(nameOverlay.position)}`);
  }
  return filters;
}
