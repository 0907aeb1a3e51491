/*
 * Shows the store's toasts in order; a warning is drawn as "info" with a warning icon.
 */
import { Toast } from '../../../ui';
import { useApp } from '../store/useApp';

export function Toasts() {
  return useApp((state) => state.toasts).map(({ id, kind, text, detail }) => (
    <Toast key={id} kind={kind === 'warning' ? 'info' : kind} icon={kind === 'warning' ? 'warning' : undefined} detail={detail}>{text}</Toast>
  ));
}
