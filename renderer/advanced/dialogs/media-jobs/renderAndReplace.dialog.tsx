/*
 * Renders the media behind the selected clips into new files and puts these in the place of the
 * originals. The clips are noted when the dialog opens and turned into parts by planRendering; a
 * part is transcoded, read and placed before the next one begins. People can go on editing
 * meanwhile, so the result is placed into the project as it is by then, after a check that the
 * item still has the same media. A render that replaces nothing is deleted again.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { ProjectItem } from '../../../../src/core/model/project';
import { safeFileName } from '../../../../src/core/project/safeFileName';
import { hostErrorMessage } from '../../../bridge/host';
import { planRendering, showRendered } from '../../../model/placing/renderClips';
import { underWay } from '../../../model/saving/underWay';
import { formDialog } from '../../controls';
import { counted } from '../../core/commands/counted';
import { workOn } from '../../core/commands/laterWork';
import { selectedClips, sequenceFps } from '../../core/commands/subjects';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { readMediaFile } from '../../../media/reading/readMediaFile';
import { proResOf } from './proResOf';

interface Rendering {
  clipIds: string[];
  source: 'prores' | 'dnxhr' | 'h264';
  destination: 'next-to-original' | 'choose';
  /**
   * Counts only when the destination is 'choose'.
   */
  folder: string;
  handles: boolean;
}

/** The picture keeps its size. */
function encodingOf({ source }: Rendering, { media }: ProjectItem): Partial<ExportSettings> {
  switch (source) {
    // Profile '2' holds for opaque pictures; media with alpha gets a profile and pixel format that
    // keep it.
    case 'prores': return proResOf(media, '2');
    case 'dnxhr': return { format: source, profile: 'dnxhr_hq', pixelFormat: 'yuv422p' };
    case 'h264': return { format: source, targetBitrateMbps: 16 };
  }
}

function outputOf({ source, destination, folder }: Rendering, { name, media }: ProjectItem): string {
  // A custom folder that was left blank falls back to the place of the original.
  const isElsewhere = destination === 'choose' && folder.trim() !== '';
  // In a chosen folder the file is named after the item, whose name may hold characters unfit for
  // a path. Beside the original it follows the media path: '/films/take.mov' gives
  // '/films/take_rendered.mov' for ProRes.
  const stem = isElsewhere ? `${folder}/${safeFileName(stripExtension(name))}` : stripExtension(media!.path);
  return `${stem}_rendered.${source === 'h264' ? 'mp4' : 'mov'}`;
}

const renderAndReplace = (rendering: Rendering) => workOn('render-and-replace', (place) => underWay('tool', async (isWanted) => {
  const { project } = getState();
  const sequence = activeSequence();
  if (!sequence) return;
  // Handles are counted in whole frames, one second of them: 24 at 23.976 frames per second, 30 at
  // 29.97, none when switched off.
  const parts = planRendering(project, sequence, rendering.clipIds, rendering.handles ? Math.round(sequenceFps()) : 0);
  if (parts.length === 0) {
    toast('warning', t('Select clips backed by media files.'));
    return;
  }
  let targets = 0;
  for (const part of counted(parts, (n, count) => t('Rendering {n} of {count}', { n, count }))) {
    // The item as it was at the start. It says what gets rendered, and later serves to tell
    // whether the footage was changed meanwhile.
    const item = project.items[part.itemId]!;
    const { name } = item;
    // Declared outside the try, so that the clean-up below still knows the file when reading or
    // placing it fails.
    let output: string | undefined;
    let replaced = 0;
    try {
      output = await host.media.transcode(item.media!.path, outputOf(rendering, item), encodingOf(rendering, item), part.trim, { beside: true });
      const { media } = await readMediaFile(output);
      place.mutate(t('Render and Replace'), (film, cut) => {
        // Looked up again in the project of this moment, where the item may be gone. Its path is
        // then undefined and differs, so the fingerprint isn't asked of nothing.
        const now = film.items[part.itemId]?.media;
        // Somebody may have given it other footage by now, also under the same name.
        const isSameFile = now?.path === item.media!.path && now.fingerprint === item.media!.fingerprint;
        // The sequence may have been removed too, which also counts as nothing replaced. The
        // number is kept outside for the clean-up and the closing message.
        replaced = cut && isSameFile ? showRendered({ project: film, sequence: cut }, part, media) : 0;
        return replaced > 0;
      });
      // Reached only when transcoding, reading and placing went through without an error, so a
      // failure is told once, by the catch.
      if (replaced === 0) toast('info', t('{name} was rendered for a clip that was changed or removed meanwhile. Its file was deleted.', { name }));
    } catch (error) {
      toast('error', t('Render and Replace failed for {name}.', { name }), hostErrorMessage(error));
    }
    // Covers both ways to end with an unused file: the clip changed meanwhile, or a step after the
    // transcode failed. Without an output there is nothing to delete.
    if (output !== undefined && replaced === 0) await host.media.deleteFile(output);
    // Counts replaced clips and not files: parts that replace 2 clips and 1 clip add up to 3.
    targets += replaced;
    // Asked after a part is settled, so stopping here leaves no file without a clip. Clips
    // replaced so far stay replaced, and the closing message is left out.
    if (!isWanted()) return;
  }
  if (targets > 0) toast('success', t('Rendered and replaced {n, plural, one {# clip} other {# clips}}.', { n: targets }));
}, place.isOpen));

export default {
  'render-and-replace': formDialog<Rendering>({
    title: t('Render and Replace'),
    values() {
      const clipIds = selectedClips().map(({ id }) => id);
      // With nothing selected a sentence is answered in place of the form's values.
      if (clipIds.length === 0) return t('Select a clip in the timeline first.');
      return { clipIds, source: 'prores', destination: 'next-to-original', folder: '', handles: true };
    },
    rows: ({ clipIds }) => [
      {
        control: 'choice', field: 'source', label: t('Source'),
        options: [
          { value: 'prores', label: t('ProRes 422 (QuickTime)') },
          { value: 'dnxhr', label: t('DNxHR HQ (MXF OP1a)') },
          { value: 'h264', label: t('H.264 (preview quality)') },
        ],
      },
      {
        control: 'choice', field: 'destination', label: t('Destination'),
        options: [{ value: 'next-to-original', label: t('Same as Original Media') }, { value: 'choose', label: t('Custom folder…') }],
      },
      {
        control: 'path', field: 'folder', label: t('Folder'), placeholder: t('Choose a folder'), browse: { kind: 'folder', title: t('Render Destination') },
        // A folder typed before switching back has no effect, because outputOf looks at the
        // destination first.
        shown: ({ destination }) => destination === 'choose',
      },
      { control: 'checkbox', field: 'handles', label: t('Include handles (1 second)') },
      {
        note: t(
          '{clips} clip{value} selected. The original master clip stays in the project, so Restore Unrendered can put it back.',
          { clips: clipIds.length, value: clipIds.length === 1 ? '' : 's' },
        ),
      },
    ],
    confirm: (rendering) => void renderAndReplace(rendering),
  }),
} satisfies DialogViews;
