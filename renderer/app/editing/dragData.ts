import type { DragEvent } from 'react';
import type { DragData as Dragged } from '../../ui';
import { dragKinds } from '../../ui';

/** What a drag from the library carries. */
interface Values {
  /** The id of a transition. */
  transition: string;
  /** The id of a text style. */
  style: string;
  /** "look:" and the id of a look, or "fx:" and that of an effect. */
  look: string;
  /** The id of an item of the project. */
  item: string;
  /** The full path of a built-in song or sound. */
  path: string;
}

export type DragData = Dragged<Values>;

const library = dragKinds<Values>({
  transition: 'application/x-movri-transition',
  style: 'application/x-movri-style',
  look: 'application/x-movri-look',
  item: 'application/x-movri-item',
  path: 'application/x-movri-path',
});

export const { dragDataOf } = library;

/** Fills a drag that begins on a tile or a row of the library: `onDrag={(item, event) => setDragData(event, 'item', item.id)}`. */
export function setDragData(event: DragEvent, kind: keyof Values, value: string): void {
  library.setDragData(event, kind, value);
  // What other programs take. Chromium empties a path here, since it is no address.
  if (kind === 'path') event.dataTransfer.setData('text/uri-list', value);
}
