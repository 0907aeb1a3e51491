import { Toast } from '../../ui';
import { useApp } from '../core/store/useApp';

/** What the person is told for a few seconds, the oldest first. */
export function ToastStack() {
  return useApp((state) => state.toasts).map(({ id, kind, text, detail }) => (
    <Toast key={id} kind={kind} detail={detail}>{text}</Toast>
  ));
}
