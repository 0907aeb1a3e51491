import { t } from '../../../../packages/app-core/i18n/translator';
import { focusedClip } from '../../core/commands/subjects';
import { useDelete } from '../../core/keys/useDelete';
import type { PanelViews } from '../../core/registry/panels';
import { setStatus } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { Monitor } from './Monitor';

function SourceMonitor() {
  // A clip that was opened here may be meant, or one that was just put into the film from here. Another one was selected long ago.
  useDelete(['source-monitor'], () => {
    const { itemId } = getState().source;
    if (itemId === null || focusedClip()?.itemId === itemId) return false;
    setStatus(t('To delete a clip, press it on the timeline first.'));
    return true;
  });
  return <Monitor kind="source" />;
}

export default {
  'source-monitor': SourceMonitor,
  'program-monitor': () => <Monitor kind="program" />,
  'reference-monitor': () => <Monitor kind="reference" />,
} satisfies PanelViews;
