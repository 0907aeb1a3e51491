/*
 * Exports the frame that a monitor shows as a PNG, JPEG or TIFF, and imports the file if wanted.
 * The path and the monitor are given when the dialog is opened; the form adds only the choice to
 * import. The ending of the path decides the format.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { newId } from '../../../../src/core/model/ids';
import { baseName } from '../../../bridge/files';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { projectFrames } from '../../media/files';
import { importMedia } from '../../media/ingest/importMedia';
import type { TargetName } from '../../media/transport';
import { transportTarget } from '../../media/transport';
import { framePicture } from './framePicture';

interface FrameChoices {
  path: string;
  /** The monitor whose picture it is. */
  target: TargetName;
  isImported: boolean;
}

/** Browsers write no TIFF: FFmpeg makes it of a PNG in the scratch folder. */
async function writeTiff(path: string, png: Uint8Array): Promise<void> {
  // A new id in the name keeps two exports from sharing one scratch file.
  const between = `${getState().info!.paths.scratch}/${newId('frame')}.png`;
  try {
    await host.media.writeFile(between, png);
    await host.media.transcode(between, path, { format: 'tiff-sequence' });
  } finally {
    // Runs after a failed conversion too, so the scratch folder doesn't keep the PNG.
    await host.media.deleteFile(between);
  }
}

const exportFrame = ({ path, target, isImported }: FrameChoices): Promise<void> => workOn('export-frame', async ({ isOpen }) => {
  const { film, frame } = transportTarget(target)!;
  // Case doesn't matter: shot.JPG becomes a JPEG. Any other ending gets PNG bytes, which for
  // shot.tif are only the way to the TIFF.
  const picture = await framePicture(film, frame, /\.jpe?g$/i.test(path) ? 'image/jpeg' : 'image/png', projectFrames);
  await (/\.tiff?$/i.test(path) ? writeTiff(path, picture) : host.media.writeFile(path, picture));
  toast('success', t('Exported {value}', { value: baseName(path) }));
  // Asked after the writing, as the answer may have changed during the waits.
  if (isImported && isOpen()) await importMedia([path]);
});

export default {
  'export-frame': formDialog<FrameChoices>({
    title: t('Export Frame'),
    values({ path, target = 'program' }) {
      // Checked here because the export takes the target for granted. Without a given monitor it
      // is the program's.
      if (!transportTarget(target as TargetName)) return t('Open a sequence to export.');
      return typeof path === 'string' ? { path, target: target as TargetName, isImported: true } : t('Choose where the picture goes first: File, Export, Frame.');
    },
    rows: [{ note: ({ path }) => path }, { control: 'checkbox', field: 'isImported', label: t('Import into project') }],
    confirm: (choices) => void exportFrame(choices),
  }),
} satisfies DialogViews;
