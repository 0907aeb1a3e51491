import { t } from '../../../../packages/app-core/i18n/translator';
import { baseName } from '../../../bridge/files';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { importFiles } from '../../core/project/importFiles';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeOf, activeSequence, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { projectFrames } from '../../media/files';
import { writeWhole } from '../shared/files';
import { framePicture } from './framePicture';

interface FrameChoices {
  path: string;
  isImported: boolean;
}

const exportFrame = ({ path, isImported }: FrameChoices): Promise<void> => workOn('export-frame', async ({ isOpen }) => {
  const project = currentProject();
  const sequence = activeOf(project)!;
  const picture = await framePicture({ project, sequence }, sequence.playhead, path, projectFrames);
  await writeWhole(path, (file) => file.write(0, picture));
  toast('success', t('Exported {value}', { value: baseName(path) }));
  if (isImported && isOpen()) await importFiles([path]);
});

export default {
  'export-frame': formDialog<FrameChoices>({
    title: t('Export Frame'),
    values({ path }) {
      if (!activeSequence()) return t('Open a sequence to export.');
      return typeof path === 'string' ? { path, isImported: true } : t('Choose where the picture goes first: File, Export, Frame.');
    },
    rows: [{ note: ({ path }) => path }, { control: 'checkbox', field: 'isImported', label: t('Import into project') }],
    confirm: (choices) => void exportFrame(choices),
  }),
} satisfies DialogViews;
