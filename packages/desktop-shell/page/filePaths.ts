import type { HostConnection } from './connection';

/**
 * A page is never told where a file lies, so events that bring files wait here until their paths are known. Then a fresh
 * event with the same files goes to the same place, and {@link pathOf} answers at once.
 */

const paths = new WeakMap<File, string>();

/** The file's full path, or an empty text when it has none. */
export const pathOf = (file: File): string => paths.get(file) ?? '';

async function lookUp(connection: HostConnection, files: readonly File[]): Promise<void> {
  const found = await connection.pathsOf(files);
  files.forEach((file, index) => paths.set(file, found[index] ?? ''));
}

/** The transfer of a drop can be read only while its event runs. */
function copyTransfer(transfer: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of transfer.types) if (type !== 'Files') copy.setData(type, transfer.getData(type));
  for (const file of transfer.files) copy.items.add(file);
  return copy;
}

function holdDrops(connection: HostConnection): void {
  addEventListener('drop', (event) => {
    if (!event.isTrusted || !event.dataTransfer?.files.length || !event.target) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { target } = event;
    const dataTransfer = copyTransfer(event.dataTransfer);
    const {
      clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, button, buttons,
    } = event;
    void lookUp(connection, [...dataTransfer.files]).then(() => {
      // What was under the pointer may have been drawn anew meanwhile.
      const place = target instanceof Node && target.isConnected ? target : document.elementFromPoint(clientX, clientY) ?? document.body;
      place.dispatchEvent(new DragEvent('drop', {
        bubbles: true, cancelable: true, composed: true, dataTransfer,
        clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, button, buttons,
      }));
    });
  }, { capture: true });
}

function holdFileInputs(connection: HostConnection): void {
  for (const type of ['input', 'change']) {
    addEventListener(type, (event) => {
      const { target } = event;
      if (!event.isTrusted || !(target instanceof HTMLInputElement) || target.type !== 'file') return;
      event.stopImmediatePropagation();
      void lookUp(connection, [...target.files ?? []]).then(() => target.dispatchEvent(new Event(type, { bubbles: true })));
    }, { capture: true });
  }
}

export function followFiles(connection: HostConnection): void {
  holdDrops(connection);
  holdFileInputs(connection);
}
