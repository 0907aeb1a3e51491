/*
 * Writes the audio tracks of the active sequence as stem files into a chosen folder, and stays
 * open to show the progress. A run goes from the question for a folder through exportStems to the
 * notice, and closes the dialog at its end. Cancelling only sets a flag, which the run looks at
 * after the question and hands to exportStems.
 */
import { useRef, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { ProgressBar } from '../../../ui';
import { EditorDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeOf, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { projectFrames } from '../../media/files';
import type { StemTarget } from './stems';
import { exportStems } from './stems';
import './atWork.css';

/** Stays while the files are written: it shows how far they are, and its end is theirs. */
function ExportStems({ onClose }: { onClose: () => void }) {
  // Taken once, when the dialog opens, so that later renders and the run use the same project.
  const [project] = useState(currentProject);
  /** From the question for a folder on. */
  const [isStarted, setIsStarted] = useState(false);
  // Null until the first progress arrives; up to then the names of the tracks are listed.
  const [running, setRunning] = useState<{ target: StemTarget; share: number } | null>(null);
  // A ref and not a state: the run keeps the variables of the render that started it, and would
  // never see a state change.
  const isCancelled = useRef(false);
  const sequence = activeOf(project);
  const title = t('Export Audio Stems');
  if (!sequence) return <EditorDialog title={title} cancelLabel={t('Close')} onClose={onClose}>{t('Open a sequence to export.')}</EditorDialog>;

  const run = async () => {
    // Takes the confirm action away before the wait, so that a second run can't be started beside
    // the first.
    setIsStarted(true);
    const [folder] = await host.dialog.open({ title: t('Stem destination'), directory: true });
    // No folder was chosen: the form can be confirmed again.
    if (!folder) setIsStarted(false);
    // Cancel may have been pressed while the question for the folder was open.
    if (!folder || isCancelled.current) return;
    try {
      const stems = await exportStems({ project, sequence }, folder, {
        frames: projectFrames, isCancelled: () => isCancelled.current, onProgress: (target, share) => setRunning({ target, share }),
      });
      toast('success', t('Wrote {stems} stem file(s).', { stems }));
    } catch (error) {
      // After Cancel an error counts as the end of the run; any other goes on to workOn.
      if (!isCancelled.current) throw error;
    } finally {
      // Closes after success and after failure alike. When cancelled, the run leaves the closing
      // to the dialog.
      if (!isCancelled.current) onClose();
    }
  };

  return (
    <EditorDialog
      title={title} onClose={onClose} onCancel={() => { isCancelled.current = true; }} closesBeside={!running} closeOnConfirm={false}
      confirmLabel={t('Export')} onConfirm={isStarted ? undefined : () => void workOn('export-stems', run)}
    >
      <div className="at-work">
        <p>{t('One 24-bit WAV per audio track.')}</p>
        {running ? (
          <>
            <p className="mv-hint mv-cut" role="status" dir="auto">{running.target.name}</p>
            <ProgressBar label={title} value={running.share} />
          </>
        ) : (
          <ul className="mv-hint" dir="auto">{sequence.audioTracks.map(({ id, name }) => <li key={id}>{name}</li>)}</ul>
        )}
      </div>
    </EditorDialog>
  );
}

export default { 'export-stems': ExportStems } satisfies DialogViews;
