import { t } from '../../../../packages/app-core/i18n/translator';
import { audioEffectById } from '../../../../src/core/catalogue/effectRegistry';
import { writeParam } from '../../../model/attributes/writeParam';
import { trackById } from '../../../model/timeline/lookup';
import { EditorDialog, Form, paramRows } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { useSequence } from '../../core/store/useApp';

/** The settings of an effect that a track has in its mixer. They are heard at once, and each change is a step. */
const TrackInsert: DialogView = ({ props, onClose }) => {
  const [trackId, slot] = [String(props.trackId), Number(props.slot)];
  const sequence = useSequence();
  const insert = sequence && trackById(sequence, trackId)?.inserts?.[slot];
  const definition = audioEffectById(insert?.effectId ?? '');
  const rows = insert && definition ? paramRows(definition.params, insert.params, true, (id, value) => (_, now) => {
    const edited = now && trackById(now, trackId)?.inserts?.[slot];
    if (edited?.id !== insert.id) return false;
    writeParam(edited, id, value, 0);
    return true;
  }) : [];
  return (
    <EditorDialog title={definition?.name ?? t('Track Insert')} cancelLabel={t('Close')} width={520} onClose={onClose}>
      {definition?.note && <p>{definition.note}</p>}
      <Form rows={rows} values={{}} onChange={() => undefined} />
    </EditorDialog>
  );
};

export default { 'track-insert': TrackInsert } satisfies DialogViews;
