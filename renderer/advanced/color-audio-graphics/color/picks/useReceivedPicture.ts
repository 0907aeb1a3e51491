import { useEffect } from 'react';
import { previewEdit } from '../../../core/store/edits';
import { useApp } from '../../../core/store/useApp';
import { receivedBy } from '../received';
import { MEASURED_BY } from './eyedroppers';

/** While an eyedropper waits, the monitors show the picture that its setting receives. */
export function useReceivedPicture(): void {
  const picker = useApp((state) => state.picker);
  const isTrying = useApp(({ tried }) => tried !== null);
  // A control that is moved meanwhile shows its own result, and ends the preview with its step.
  useEffect(() => {
    if (picker && !isTrying) previewEdit(receivedBy(picker.target, MEASURED_BY[picker.id]));
  }, [picker, isTrying]);
  useEffect(() => (picker ? () => previewEdit(null) : undefined), [picker]);
}
