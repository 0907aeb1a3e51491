import { formatById } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import { invokeMain } from '../../../bridge/invoke';
import { captionFormat } from '../../interchange/captions/captionFormats';

/** The name of a film that has none yet. */
export const nameFor = (sequence: string, format: string): string =>
  stripExtension(sequence.replace(/[^\w.-]+/g, '_')) + formatById(format).extension;

/** The settings with the ending of their format. */
export const withEnding = (settings: ExportSettings): ExportSettings =>
  ({ ...settings, outputPath: stripExtension(settings.outputPath) + formatById(settings.format).extension });

/** The path as it was typed. One without an ending gets that of the format, by which encoders know it. */
export const named = ({ outputPath, format }: ExportSettings): string =>
  (stripExtension(outputPath) === outputPath ? outputPath + formatById(format).extension : outputPath);

const ABSOLUTE = /^([a-z]:)?[\\/]/i;

/** The full path of a film. A name alone, or what begins nowhere, lies beside the project, else among the person's videos. */
export async function fullPath(outputPath: string, projectPath: string | null): Promise<string> {
  if (ABSOLUTE.test(outputPath)) return outputPath;
  const folder = projectPath?.replace(/[\\/][^\\/]*$/, '') ?? await invokeMain<string>('export:defaultDir');
  return `${folder}/${outputPath}`;
}

/** What an export writes, as far as it may be there already: the film or its first picture, and captions beside it. */
export function writtenFiles({ outputPath, format, captions }: ExportSettings): string[] {
  const [stem, extension] = [stripExtension(outputPath), formatById(format).extension];
  const film = formatById(format).kind === 'image-sequence' ? `${stem}_00001${extension}` : outputPath;
  return captions.mode === 'sidecar' ? [film, stem + captionFormat(captions.format).extension] : [film];
}
