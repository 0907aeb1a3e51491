/*
 * Shows how far an OMF export is and lets it be cancelled. Share and cancel both come from the
 * omfAtWork store, so the dialog itself starts nothing.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { ProgressBar, useStore } from '../../../ui';
import { EditorDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { omfAtWork } from '../omf/omfAtWork';
import './atWork.css';

/** How far the file is, and how to end it. Whoever writes the file closes it. */
function OmfProgress({ onClose }: { onClose: () => void }) {
  const share = useStore(omfAtWork, (state) => state.share);
  // Names both the dialog and its bar. The percentage beneath is rounded down: a share of 0.999
  // reads 99, and 100 appears only at 1.
  const title = t('Export OMF');
  return (
    <EditorDialog title={title} onClose={onClose} onCancel={omfAtWork.get().cancel} closesBeside={false}>
      <div className="at-work">
        <p className="mv-hint" role="status">{t('Exporting OMF: {percent} %', { percent: Math.floor(share * 100) })}</p>
        <ProgressBar label={title} value={share} />
      </div>
    </EditorDialog>
  );
}

export default { 'export-omf': OmfProgress } satisfies DialogViews;
