import { t } from '../../../../packages/app-core/i18n/translator';
import { newId } from '../../../../src/core/model/ids';
import { evalNumberParam, evalStringParam } from '../../../../src/core/model/keyframes';
import type { ProjectItem } from '../../../../src/core/model/project';
import { formDialog } from '../../controls';
import { meantItem } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';

interface Development {
  item: ProjectItem;
  exposure: number;
  inputLUT: string;
}

const CAMERA_RAW = /\.(r3d|braw|ari|dng|crm)$/i;

const gradeOf = ({ masterEffects = [] }: ProjectItem) => masterEffects.find(({ effectId }) => effectId === 'ruzudod');

function whyNot(item: ProjectItem | undefined): string {
  const subject = item ? t('{name} is not a camera-RAW source.', { name: item.name }) : t('Select a clip.');
  return `${subject} ${t('Source Settings only applies to RAW formats; use Clip › Modify › Interpret Footage for everything else.')}`;
}

export default {
  'source-settings': formDialog<Development>({
    title: t('Source Settings'),
    subject: ({ item }) => item.name,
    values(clicked) {
      const item = meantItem(clicked);
      if (!item || !CAMERA_RAW.test(item.media?.path ?? '')) return whyNot(item);
      const { exposure, inputLUT } = gradeOf(item)?.params ?? {};
      return { item, exposure: evalNumberParam(exposure), inputLUT: evalStringParam(inputLUT, 0, 'none') };
    },
    rows: [
      { note: t('RAW development settings are written as master-clip Ruzudod parameters, so they travel with the clip.') },
      { control: 'number', field: 'exposure', label: t('Exposure'), min: -5, max: 5, step: 0.1, precision: 2 },
      {
        control: 'choice', field: 'inputLUT', label: t('Color Space'),
        options: [
          { value: 'none', label: t('Rec. 709') },
          { value: 'alexa-logc-rec709', label: 'LOGC' },
          { value: 'slog3-rec709', label: 'SLOG3' },
          { value: 'vlog-rec709', label: 'VLOG' },
          { value: 'clog-rec709', label: 'CLOG' },
        ],
      },
    ],
    undo: t('Source Settings'),
    edit({ items }, _, { item: { id }, exposure, inputLUT }) {
      const item = items[id];
      if (!item) return false;
      const grade = gradeOf(item);
      if (grade) return Object.assign(grade.params, { exposure, inputLUT });
      const made = { id: newId('fx'), effectId: 'ruzudod', name: t('Ruzudod Color'), enabled: true, params: { exposure, inputLUT } };
      item.masterEffects = [...item.masterEffects ?? [], made];
      return true;
    },
  }),
} satisfies DialogViews;
