import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../src/core/model/project';
import { hostErrorMessage } from '../../../bridge/host';
import { forgetOldPictures, linkFile, replaceFile } from '../../../media/reading/replacedFiles';
import { renameWithClips } from '../../../model/housekeeping/setItemMedia';
import { showsFile } from '../../../model/housekeeping/sourceItem';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { meantItem } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { tellOtherFiles } from '../../media/ingest/otherFiles';
import type { MediaFile } from '../../../media/reading/readMediaFile';
import { readMediaFile } from '../../../media/reading/readMediaFile';

interface Replacement {
  item: ProjectItem;
  path: string;
  keepsFileTimecode: boolean;
  takesFileName: boolean;
}

const replaceFootage = ({ item: { id, name }, path, keepsFileTimecode, takesFileName }: Replacement) => workOn('replace-footage', async (place) => {
  let file: MediaFile;
  try {
    file = await readMediaFile(path);
  } catch (error) {
    toast('error', t('Could not read that file.'), hostErrorMessage(error));
    return;
  }
  const { project: projectBefore } = getState();
  let isReplaced = false;
  place.mutate(t('Replace Footage'), (project) => {
    const item = project.items[id];
    if (!item) return false;
    isReplaced = true;
    const before = item.media?.path;
    // Subclips, and channels that were broken out.
    const parts = Object.values(project.items).filter(({ sourceItemId, media }) => sourceItemId === id && media?.path === before);
    for (const shown of [item, ...parts]) {
      // It shows what was there before.
      delete shown.proxyPath;
      delete shown.absentProxy;
      // By timecode, a graded or trimmed copy shows the same pictures.
      (keepsFileTimecode ? linkFile : replaceFile)(project, shown.id, file);
      const { startTimecode: _before, ...interpret } = shown.interpret ?? {};
      shown.interpret = keepsFileTimecode ? interpret : { ...interpret, startTimecode: '00:00:00:00' };
    }
    forgetOldPictures(project, projectBefore);
    if (takesFileName) renameWithClips(project, item, file.media.fileName);
    return true;
  });
  if (!isReplaced) toast('info', t('{name} is no longer there. Its footage was not replaced.', { name }));
  else tellOtherFiles(t('Replaced footage for {name}.', { name }), projectBefore);
});

export default {
  'replace-footage': formDialog<Replacement>({
    title: t('Replace Footage'),
    subject: ({ item }) => item.name,
    values(clicked) {
      const item = meantItem(clicked);
      if (!item) return t('Select a clip first.');
      if (!showsFile(item)) return t('{name} shows no file that could be replaced.', { name: item.name });
      return { item, path: '', keepsFileTimecode: true, takesFileName: false };
    },
    rows: [
      { note: ({ item: { name } }) => t('Replacing the media behind “{name}”. Every edit that uses it keeps its in/out points.', { name }) },
      {
        control: 'path', field: 'path', label: t('Media file'), placeholder: t('Choose a media file'),
        browse: { kind: 'file', title: t('Replace Footage') },
      },
      { control: 'checkbox', field: 'keepsFileTimecode', label: t('Use file timecode') },
      { control: 'checkbox', field: 'takesFileName', label: t('Rename clip to file name') },
    ],
    confirmDisabled: ({ path }) => !path.trim(),
    confirm: (replacement) => void replaceFootage(replacement),
  }),
} satisfies DialogViews;
