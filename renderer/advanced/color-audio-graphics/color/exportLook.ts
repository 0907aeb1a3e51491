/*
 * Saves a clip's grade as a lookup-table file. A copy of the grade and the clip's name are read
 * first, then the user picks a path, and only after that is a renderer made to work out the table,
 * which is formatted to suit the chosen kind and written through the host. A toast tells the
 * outcome, and names the settings the table lacks if there are some.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { formatCubeLut } from '../../../../src/core/color/cubeLut';
import { formatLookFile, neutralColorDecision } from '../../../../src/core/color/lookFile';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { leftOutOfGrade } from '../../../render/software/leftOut';
import { SoftwareRenderer } from '../../../render/software/softwareRenderer';
import { host } from '../../core/host/hostAdapter';
import type { RuzudodTarget } from '../../core/state/color';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { resolveRuzudodTarget, ruzudodInstanceCopy } from './target';

/**
 * Each key is also the file extension, in the suggested name as well as in the dialog's filter.
 */
const KINDS = {
  cube: { title: t('Export .cube'), filter: t('Cube LUT') },
  look: { title: t('Export .look'), filter: t('Movri look') },
};

/** Writes what the grade does to colours at the clip's start as a table for other programs. */
export async function exportRuzudodLook(target: RuzudodTarget, kind: keyof typeof KINDS): Promise<void> {
  const { project } = getState();
  const grade = ruzudodInstanceCopy(target);
  const name = resolveRuzudodTarget(project, target)?.clip.name;
  if (!grade || name === undefined) return;
  const { title, filter } = KINDS[kind];
  try {
    const path = await host.dialog.save({ title, defaultPath: `${stripExtension(name)}.${kind}`, filters: [{ name: filter, extensions: [kind] }] });
    // A null path ends the export quietly, before a renderer has been made.
    if (path === null) return;
    const renderer = new SoftwareRenderer();
    try {
      const lut = await renderer.lookLut(grade, name, project.sequences[target.sequenceId]?.settings.workingColorSpace);
      await host.media.writeFile(path, kind === 'cube' ? formatCubeLut(lut) : formatLookFile(name, neutralColorDecision(), lut));
    } finally {
      // Runs whether or not the table or the write fails; an error still goes on to the outer
      // catch, which shows it.
      renderer.dispose();
    }
    // The file is already written here, so this only decides between the plain toast and the
    // warning.
    const lacks = leftOutOfGrade(grade, 0);
    const exported = t('Exported {value}', { value: baseName(path) });
    if (lacks.length === 0) toast('success', exported);
    else toast('warning', exported, t('The table lacks: {settings}', { settings: lacks.join(', ') }));
  } catch (error) {
    toast('error', t('Could not export the look.'), hostErrorMessage(error));
  }
}
