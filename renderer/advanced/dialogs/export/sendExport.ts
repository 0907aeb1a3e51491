import { t } from '../../../../packages/app-core/i18n/translator';
import { formatById, hasPicture } from '../../../../src/core/export/exportFormats';
import type { ExportJob } from '../../../../src/core/export/exportJob';
import { isUnfinished } from '../../../../src/core/export/exportJob';
import { filmLanguage } from '../../../../src/core/export/captionLanguage';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { Sequence } from '../../../../src/core/model/sequence';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { ask } from '../../../ui';
import { workOn } from '../../core/commands/laterWork';
import { currentProject, touchProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState, set } from '../../core/store/store';
import { exportedCaptions, getsCaptions, withTakenCaptions } from '../../media/export/captionFile';
import { queueExport } from '../../media/export/queueExport';
import { importFiles } from '../../media/ingest/importFiles';
import { exportSourceRange, rangeFacts } from './exportRange';
import { fullPath, named, writtenFiles } from './outputPath';

/** Marks a range again that no film was made of, unless another one is marked by now: whoever tries again means that. */
function markAgain({ id, inPoint, outPoint }: Sequence): void {
  touchProject(({ sequences }) => {
    const sequence = sequences[id];
    if (sequence?.inPoint === null && sequence.outPoint === null) Object.assign(sequence, { inPoint, outPoint });
  });
}

/** Tells how an export ended. A finished film comes into the project that it was made of, where that is wanted and still open. */
const followExport = (sequence: Sequence, ended: Promise<ExportJob>): Promise<void> =>
  workOn('Following an export', async (place) => {
    const { status, error, settings: { outputPath, format, importIntoProject, sourceRange } } = await ended;
    if (status !== 'done' && sourceRange === 'sequence-in-out' && place.isOpen()) markAgain(sequence);
    if (status === 'failed') toast('error', t('{name} could not be exported.', { name: baseName(outputPath) }), error);
    if (status === 'done') toast('success', t('Exported {value}', { value: baseName(outputPath) }));
    const isWanted = importIntoProject && formatById(format).kind !== 'image-sequence';
    if (status === 'done' && isWanted && place.isOpen()) await importFiles([outputPath]);
  });

/**
 * Whether the export may take the place of older films, and of those that the queue is still to make. `agreedPath`: an older one
 * that the person has agreed to replace.
 */
async function mayReplace(settings: ExportSettings, agreedPath: string | undefined): Promise<boolean> {
  const files = writtenFiles(settings);
  const coming = getState().exportJobs.filter(isUnfinished).flatMap((job) => writtenFiles(job.settings));
  const missing = await invokeMain<string[]>('media:missing', files);
  const awaited = files.find((file) => coming.includes(file));
  const older = awaited ?? files.find((file) => file !== agreedPath && !missing.includes(file));
  return older === undefined || await ask({
    title: t('Replace “{name}”?', { name: baseName(older) }),
    text: awaited === undefined
      ? t('A file of that name is there already. The export takes its place once it is finished.')
      : t('An export in the queue writes a file of that name. This one takes its place once it is finished.'),
    answers: [{ answer: false, label: t('Cancel'), variant: 'ghost' }, { answer: true, label: t('Replace'), variant: 'primary' }],
  }) === true;
}

/**
 * Hands the sequence to the render queue and tells the person. True when it was accepted. `agreedPath`: a file that they have
 * agreed to replace.
 */
export async function sendExport(sequence: Sequence, chosen: ExportSettings, { queue, agreedPath }: { queue: boolean; agreedPath?: string }): Promise<boolean> {
  // A folder alone, or an ending, names no file.
  if (!stripExtension(baseName(chosen.outputPath))) {
    toast('warning', t('Choose an output file first.'));
    return false;
  }
  const project = currentProject();
  try {
    const [captions] = exportedCaptions({ sequence, settings: chosen });
    const language = captions && filmLanguage(captions.language, captions.cues.map(({ text }) => text).join(' '));
    const settings = { ...chosen, captions: { ...chosen.captions, language }, outputPath: await fullPath(named(chosen), project.path) };
    if (!await mayReplace(settings, agreedPath)) return false;
    const [start, end] = exportSourceRange(settings, rangeFacts(sequence));
    const { ended } = await queueExport({
      id: `exp_${Date.now().toString(36)}`, ...withTakenCaptions({ project, sequence }, settings), start, end, settings,
    });
    void followExport(sequence, ended);
    set({ lastExportSettings: chosen, lastExported: { id: sequence.id, name: sequence.name, projectPath: project.path } });
    const isWithout = hasPicture(settings) && settings.captions.mode !== 'none' && !getsCaptions({ project, sequence, settings, start, end });
    if (isWithout) toast('warning', t('The film gets no captions: its range has none.'));
    toast('info', queue ? t('Added to the render queue.') : t('Export started.'), settings.outputPath);
    return true;
  } catch (error) {
    toast('error', t('Could not start the export.'), hostErrorMessage(error));
    return false;
  }
}
