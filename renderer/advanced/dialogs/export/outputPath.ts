import { firstFile, formatById } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { Project } from '../../../../src/core/model/project';
import { fileNamePart } from '../../../../src/core/project/safeFileName';
import { freeName } from '../../../model/placing/projectItems';
import { invokeMain } from '../../../bridge/invoke';
import { captionFormat } from '../../interchange/captions/captionFormats';

/** The name of a film that has none yet. */
export const nameFor = (sequence: string, format: string): string =>
  stripExtension(fileNamePart(sequence)) + formatById(format).extension;

/** The path for another film in the folder of the last one. None is called like footage, which may lie there. */
export const besideLast = ({ outputPath, format }: ExportSettings, project: Project, sequence: string): string =>
  outputPath.replace(/[^\\/]*$/, '') + freeName(project, Object.keys(project.items), (n) => nameFor(n === 1 ? sequence : `${stripExtension(sequence)} ${n}`, format));

/** Endings of films whose format leaves the choice, by FFmpeg's names. */
const MUXER_ENDINGS: Readonly<Record<string, string>> = { mp4: '.mp4', mov: '.mov', mpegts: '.ts' };

/** The ending by which players and editors know the film. */
export function endingOf({ format, muxer }: ExportSettings): string {
  const { muxers, extension } = formatById(format);
  return muxers && muxer !== undefined ? MUXER_ENDINGS[muxer] ?? extension : extension;
}

/** The settings with the ending of their format. */
export const withEnding = (settings: ExportSettings): ExportSettings =>
  ({ ...settings, outputPath: stripExtension(settings.outputPath) + endingOf(settings) });

/** By a film's ending, all that say the same. */
const SAME: Readonly<Record<string, RegExp>> = {
  '.mp4': /\.(mp4|m4v|mov)$/i, '.ts': /\.(ts|mts|m2ts)$/i, '.tif': /\.tiff?$/i, '.jpg': /\.jpe?g$/i, '.m4a': /\.(m4a|mp4)$/i,
};

/** The path as it was typed, with the ending of its film where it has none or that of another kind: encoders go by it. */
export function named(settings: ExportSettings): string {
  const { outputPath } = settings;
  const ending = endingOf(settings);
  const isRight = SAME[ending]?.test(outputPath) ?? outputPath.toLowerCase().endsWith(ending);
  return isRight ? outputPath : withEnding(settings).outputPath;
}

const ABSOLUTE = /^([a-z]:)?[\\/]/i;

/** The full path of a film. A name alone, or what begins nowhere, lies beside the project, else among the person's videos. */
export async function fullPath(outputPath: string, projectPath: string | null): Promise<string> {
  if (ABSOLUTE.test(outputPath)) return outputPath;
  const folder = projectPath?.replace(/[\\/][^\\/]*$/, '') ?? await invokeMain<string>('export:defaultDir');
  return `${folder}/${outputPath}`;
}

/** What an export writes, as far as it may be there already: the film or its first picture, and captions beside it. */
export function writtenFiles(settings: ExportSettings): string[] {
  const { outputPath, captions } = settings;
  const film = firstFile(settings);
  return captions.mode === 'sidecar' ? [film, stripExtension(outputPath) + captionFormat(captions.format).extension] : [film];
}
