/*
 * Draws a view for each open dialog in the store; an entry whose id isn't registered draws
 * nothing.
 */
import { dialogRegistry } from '../registry/dialogs';
import { set } from '../store/store';
import { useApp } from '../store/useApp';

/**
 * One shared object, so its identity stays the same between renders.
 */
const NO_PROPS = {};

/** The open dialogs, one above the other. */
export function Dialogs() {
  const dialogs = useApp((state) => state.dialogs);
  return dialogs.map((entry, at) => {
    const View = dialogRegistry.get(entry.id);
    // Compares the entry itself, so closing one of two dialogs with equal ids leaves the other.
    const close = () => set((state) => ({ dialogs: state.dialogs.filter((one) => one !== entry) }));
    return View && <View key={`${at} ${entry.id}`} props={entry.props ?? NO_PROPS} onClose={close} />;
  });
}
