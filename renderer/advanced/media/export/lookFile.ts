/*
 * Turns the look of an export into a `.cube` table with its strength worked in, so that whoever
 * applies the file needs no further setting. A look is first sought among the creative ones, then
 * read as a file, and written once its table is complete.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportEffects } from '../../../../src/core/export/exportSettings';
import type { CubeLut } from '../../../../src/core/color/cubeLut';
import { bakeLookLut, formatCubeLut, isPlainCube, sampleCubeLut } from '../../../../src/core/color/cubeLut';
import { LARGEST_LOOK_FILE, readLookTable } from '../../../../src/core/color/lookFile';
import { applyLook, CREATIVE_LOOKS } from '../../../../src/core/color/looks';
import { mix } from '../../../../src/core/color/shaderMath';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { host } from '../../core/host/hostAdapter';

type Look = NonNullable<ExportEffects['ruzudodLook']>;

/**
 * Failures to read and to parse end in the same message, with the file's name and the reason.
 */
async function readTable(path: string): Promise<CubeLut> {
  try {
    return readLookTable(new TextDecoder().decode(await host.media.readFile(path, LARGEST_LOOK_FILE)));
  } catch (error) {
    throw new Error(t('The look {file} can’t be read: {reason}', { file: baseName(path), reason: hostErrorMessage(error) }));
  }
}

/** Points per axis: one-dimensional tables may be steep. */
const FINE = 65;

async function tableOf({ lookFile, intensity = 100 }: Look): Promise<CubeLut> {
  const share = intensity / 100;
  // A look may be given by id or by name; what matches neither is taken for a path.
  const look = CREATIVE_LOOKS.find(({ id, name }) => id === lookFile || name === lookFile);
  if (look) return bakeLookLut((rgb) => applyLook(look, rgb, share), undefined, look.name);
  const table = await readTable(lookFile);
  if (isPlainCube(table) && share === 1) return table;
  // At a share of 0.5, a channel of 0.2 that the table turns into 0.8 becomes 0.5.
  return bakeLookLut((rgb) => sampleCubeLut(table, rgb).map((value, channel) => mix(rgb[channel]!, value, share)), FINE, table.title);
}

/** Writes what a look does to colours as a `.cube` file, and answers where. Nothing without a look. */
export async function writeExportLut(look: Look | undefined, path: string): Promise<string | undefined> {
  if (!look?.enabled || !look.lookFile) return undefined;
  // The table is made first, so a look that can't be read leaves nothing written.
  await host.media.writeFile(path, formatCubeLut(await tableOf(look)));
  return path;
}
