import { t } from '../../../../packages/app-core/i18n/translator';
import type { GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { findLayer, flattenLayers } from '../../../model/titles/layerTree';
import { replaceFont, saveTextStyle } from '../../../model/titles/textStyles';
import { useFontFamilies } from '../../../media/reading/installedFonts';
import { SelectField } from '../../../ui';
import { formDialog } from '../../controls';
import { editedTitle } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';
import { mutate } from '../../core/store/edits';
import { setStatus, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

interface MasterStyle {
  name: string;
  graphicId: string;
  layer: GraphicLayer;
}

interface Replacement {
  /** The families that titles use. */
  used: readonly string[];
  from: string;
  to: string;
}

const CHOOSE = { value: '', label: t('(choose)') };

const usedFonts = ({ graphics }: Project): string[] => [...new Set(
  Object.values(graphics).flatMap(({ layers }) => flattenLayers(layers)).flatMap(({ textStyle }) => textStyle?.fontFamily ?? []),
)];

/** Any font that there is. */
function FontChoice({ value, onChange }: { value: string; onChange: (family: string) => void }) {
  const fonts = useFontFamilies();
  const options = [CHOOSE, ...fonts.map((family) => ({ value: family, label: family }))];
  return (
    <div className="form__control is-choice">
      <SelectField label={t('With')} hideLabel options={options} value={value} onChange={({ target }) => onChange(target.value)} />
    </div>
  );
}

export default {
  'create-text-style': formDialog<MasterStyle>({
    title: t('Create Master Text Style'),
    values() {
      const { project: { graphics }, selection: { layerIds: [layerId = ''] } } = getState();
      const graphic = graphics[editedTitle()];
      const layer = graphic && findLayer(graphic, layerId);
      return layer ? { name: t('Master Text Style'), graphicId: graphic.id, layer } : t('Select a text layer in the Essential Graphics panel first.');
    },
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      {
        note: ({ layer: { name } }) => t('Captures the typography of “{name}” as a reusable style.', { name }),
      },
    ],
    confirmDisabled: ({ name }) => !name.trim(),
    undo: t('Create Master Text Style'),
    edit(project, _, { name, graphicId, layer: { id } }) {
      const graphic = project.graphics[graphicId];
      const layer = graphic && findLayer(graphic, id);
      return layer ? saveTextStyle(project, layer, name) : false;
    },
    done: ({ name }) => t('Master text style “{name}” created.', { name }),
  }),
  'replace-fonts': formDialog<Replacement>({
    title: t('Replace Fonts In Project'),
    values: () => ({ used: usedFonts(getState().project), from: '', to: '' }),
    rows: ({ used }) => [
      { control: 'choice', field: 'from', label: t('Replace'), options: [CHOOSE, ...used] },
      { label: t('With'), draw: ({ to }, change) => <FontChoice value={to} onChange={(family) => change({ to: family })} /> },
      { note: t('{used} font(s) used in this project.', { used: used.length }) },
    ],
    confirmDisabled: ({ from, to }) => !from || !to,
    confirm({ from, to }) {
      let count = 0;
      const isStep = mutate(t('Replace Fonts'), (project) => { count = replaceFont(project, from, to); });
      if (isStep) toast('success', t('Replaced {count} font reference(s).', { count }));
      else setStatus(t('Nothing was changed.'));
    },
  }),
} satisfies DialogViews;
