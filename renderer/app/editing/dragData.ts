import type { DragEvent } from 'react';

/** What a drag from the library carries, by the type of its data. */
const TYPES = {
  /** The id of a transition. */
  transition: 'application/x-movri-transition',
  /** The id of a text style. */
  style: 'application/x-movri-style',
  /** "look:" and the id of a look, or "fx:" and that of an effect. */
  look: 'application/x-movri-look',
  /** The id of an item of the project. */
  item: 'application/x-movri-item',
  /** The full path of a built-in song or sound. */
  path: 'application/x-movri-path',
} as const;

export type DragKind = keyof typeof TYPES;

export interface DragData {
  kind: DragKind;
  value: string;
}

/** A page may read a drag's data only where it drops. On the way there it has to remember what it let go. */
let last: DragData | undefined;

/** Fills a drag that begins on a tile or a row of the library: `onDrag={(item, event) => setDragData(event, 'item', item.id)}`. */
export function setDragData({ dataTransfer }: DragEvent, kind: DragKind, value: string): void {
  last = { kind, value };
  dataTransfer.setData(TYPES[kind], value);
  // What other programs take. Chromium empties a path here, since it is no address.
  if (kind === 'path') dataTransfer.setData('text/uri-list', value);
  dataTransfer.effectAllowed = 'copy';
}

/**
 * What a drag over the page carries. On the way its value may be unknown, and empty. Nothing for a drag that can't come
 * from the library.
 */
export function dragDataOf(dataTransfer: DataTransfer): DragData | undefined {
  const kind = (Object.keys(TYPES) as DragKind[]).find((each) => dataTransfer.types.includes(TYPES[each]));
  return kind && { kind, value: dataTransfer.getData(TYPES[kind]) || (last?.kind === kind ? last.value : '') };
}
