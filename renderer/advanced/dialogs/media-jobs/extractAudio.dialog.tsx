import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../src/core/model/project';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { planExtractAudio } from '../../../model/housekeeping/extractAudio';
import { itemHasAudio } from '../../../model/housekeeping/sourceItem';
import { formDialog } from '../../controls';
import { counted } from '../../core/commands/counted';
import { workOn } from '../../core/commands/laterWork';
import { meantItems, namesOf } from '../../core/commands/subjects';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { importMedia } from '../../media/ingest/importMedia';

interface Extraction {
  items: ProjectItem[];
}

const extractAudio = ({ items }: Extraction) => workOn('extract-audio', async (place) => {
  const [folder] = await host.dialog.open({ title: t('Where should the WAV files go?'), directory: true });
  if (folder === undefined) return;
  const jobs = planExtractAudio({ project: getState().project }, items.map(({ id }) => id), folder);
  if (jobs.length === 0) toast('warning', t('Select clips backed by media files.'));
  const written: string[] = [];
  for (const { sourcePath, outputPath, channels } of counted(jobs, (n, count) => t('Extracting {n} of {count}', { n, count }))) {
    try {
      written.push(await host.media.transcode(sourcePath, outputPath, { format: 'wav' }, undefined, { beside: true, channels }));
    } catch (error) {
      toast('error', t('Extract failed for {value}', { value: baseName(sourcePath) }), hostErrorMessage(error));
    }
  }
  if (written.length === 0) return;
  if (place.isOpen()) await importMedia(written);
  else toast('info', t('The extracted files are in {folder}. Their project was closed before they could be imported.', { folder }));
});

export default {
  'extract-audio': formDialog<Extraction>({
    title: t('Extract Audio'),
    subject: ({ items }) => namesOf(items),
    values(clicked) {
      const items = meantItems(clicked).filter(itemHasAudio);
      return items.length > 0 ? { items } : t('This clip has no sound.');
    },
    rows: [{ note: t('Extracts the audio of the selected clips to 24-bit WAV and imports the results.') }],
    confirm: (extraction) => void extractAudio(extraction),
  }),
} satisfies DialogViews;
