/*
 * Installs a template made in another project through the real dialog, with a faked host. The
 * template names a font and a picture that the host says it doesn't have. It must be installed all
 * the same, with one notice for each kind of loss beside that of success.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { FONTS } from '../../../../src/core/model/fonts';
import { createProject } from '../../../../src/core/model/project';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { clearPage } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { getState } from '../../core/store/store';
import { showDialog } from '../../showDialog';
import { graphicsTemplateText } from './graphicsTemplate';

register(import.meta.glob(['./graphicsTemplates.dialog.tsx', '../../commands/graphics.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

test('a template from elsewhere tells which of its fonts and pictures are missing here', async () => {
  const name = createLayer('text');
  // Absent from the fonts that the host lists below, which are FONTS and Cantarell.
  name.textStyle!.fontFamily = 'House Sans';
  const title = { ...createGraphic('Names'), layers: [name, createLayer('file', { filePath: '/their/Logo.png' })] };
  // No item of this project uses the graphic, so the text holds neither duration nor frame rate;
  // the parser has to accept that.
  const template = graphicsTemplateText({ ...createProject('Theirs'), graphics: { [title.id]: title } }, title.id, 'Names', {});
  await showDialog('graphics.installMotionGraphicsTemplate', undefined, {
    'sx:dialog.open': () => ['/shared/Names.corvelgraphic'], 'sx:media.readFile': () => new TextEncoder().encode(template),
    'sx:media.fonts': () => [...FONTS, 'Cantarell'], 'media:missing': (paths: string[]) => paths.filter((path) => path.endsWith('Logo.png')),
  });
  // The host answers with the path of the template, whose bytes it then gives for any file read.
  await userEvent.click(page.getByRole('button', { name: 'Browse…' }));
  await userEvent.click(page.getByRole('button', { name: 'OK', exact: true }));
  // Sorted, as the order in which the notices arrive doesn't matter here.
  await expect.poll(() => getState().toasts.map(({ text }) => text).sort()).toEqual([
    '1 file is missing. It was moved, renamed or is on a drive that is not connected.',
    'Some texts have other letters, as these fonts are not installed: House Sans',
    'Template installed into the project.',
  ]);
});
