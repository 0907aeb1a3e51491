import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { picturesBeside } from '../../../model/saving/filesBeside';
import { pictureFiles, relinkPictures } from '../../../model/titles/pictures';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { editedTitle } from '../../core/commands/subjects';
import { host } from '../../core/host/hostAdapter';
import { tellLostFiles } from '../../core/project/lostFiles';
import { targetBin } from '../../core/project/targetBin';
import type { DialogViews } from '../../core/registry/dialogs';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { graphicsTemplateText, graphicTemplateExtension, installGraphicsTemplate, parseGraphicsTemplate } from './graphicsTemplate';

interface TemplateChoices {
  name: string;
  withStyles: boolean;
}

const filterFor = (...extensions: string[]) => [{ name: t('Movri graphics template'), extensions }];
const graphicOf = () => getState().project.graphics[editedTitle()];

const NotAvailable = ({ children }: { children: ReactNode }) => <p className="mv-hint">{children} <span className="mv-kbd">{t('n/a')}</span></p>;

const exportTemplate = ({ name, withStyles }: TemplateChoices): Promise<void> => workOn('export-graphics-template', async () => {
  const [{ id }, { project }] = [graphicOf()!, getState()];
  const path = await host.dialog.save({
    title: t('Export Motion Graphics Template'), defaultPath: `${name}.${graphicTemplateExtension}`, filters: filterFor(graphicTemplateExtension),
  });
  if (!path) return;
  await host.media.writeFile(path, graphicsTemplateText(project, id, name, withStyles ? project.textStyles : {}));
  toast('success', t('Template written to {path}', { path }));
});

const installTemplate = (path: string): Promise<void> => workOn('install-graphics-template', async (place) => {
  try {
    const template = parseGraphicsTemplate(new TextDecoder().decode(await host.media.readFile(path)));
    if (!template) {
      toast('error', t('Not a Movri graphics template.'), t('Motion graphics templates from other editors are not supported.'));
      return;
    }
    // Whoever hands a template on adds its logo.
    relinkPictures([template.document], await picturesBeside(pictureFiles(template.document), path));
    const isDone = place.mutate(t('Install Template'), (project) => installGraphicsTemplate(project, template, targetBin(project)));
    if (!isDone) return;
    toast('success', t('Template installed into the project.'));
    // Its fonts and logos may have stayed on the computer that it comes from.
    tellLostFiles();
  } catch (error) {
    toast('error', t('Could not read that template.'), hostErrorMessage(error));
  }
});

export default {
  'export-graphics-template': formDialog<TemplateChoices>({
    title: t('Export As Motion Graphics Template'),
    values: () => ({ name: graphicOf()?.name ?? t('Graphic'), withStyles: true }),
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'checkbox', field: 'withStyles', label: t('Include master text styles') },
      {
        draw: () => (
          <NotAvailable>
            {t('Movri writes its own')} <code>.{graphicTemplateExtension}</code> {t('template (plain JSON). Template packages of other editors are not written —')}
          </NotAvailable>
        ),
      },
    ],
    confirmDisabled: () => !graphicOf(),
    confirm: (choices) => void exportTemplate(choices),
  }),
  'install-graphics-template': formDialog<{ path: string }>({
    title: t('Install Motion Graphics Template'),
    values: () => ({ path: '' }),
    rows: [
      {
        control: 'path', field: 'path', label: t('Template'), hideLabel: true,
        placeholder: t('Choose a .{TEMPLATE_EXT} file', { TEMPLATE_EXT: graphicTemplateExtension }),
        browse: { kind: 'file', title: t('Install Motion Graphics Template'), filters: filterFor(graphicTemplateExtension, 'json') },
      },
      { draw: () => <NotAvailable>{t('Template packages of other editors are not read —')}</NotAvailable> },
    ],
    confirmDisabled: ({ path }) => !path,
    confirm: ({ path }) => void installTemplate(path),
  }),
} satisfies DialogViews;
