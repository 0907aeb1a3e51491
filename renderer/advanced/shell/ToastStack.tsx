/*
 * Shows the store's toasts in the order the store holds them, each with an optional button for the
 * command it offers.
 */
import { Button, Toast } from '../../ui';
import { menuEntryLabel } from '../core/menus/menuEntries';
import { dispatch } from '../core/registry/commands';
import type { Offer } from '../core/state/notices';
import { endToast } from '../core/store/notices';
import { useApp } from '../core/store/useApp';

function OfferButton({ offer: { commandId, args }, onTake }: { offer: Offer; onTake: () => void }) {
  // The toast is ended before its command is dispatched, so the offer isn't still on screen while
  // the command runs.
  const take = () => {
    onTake();
    void dispatch(commandId, args);
  };
  return <Button size="sm" onClick={take}>{menuEntryLabel({ id: commandId })}</Button>;
}

/** What the person is told for a few seconds, the oldest first. */
export function ToastStack() {
  return useApp((state) => state.toasts).map(({ id, kind, text, detail, offer }) => (
    <Toast key={id} kind={kind} detail={detail} action={offer && <OfferButton offer={offer} onTake={() => endToast(id)} />}>{text}</Toast>
  ));
}
