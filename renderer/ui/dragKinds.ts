import type { DragEvent } from 'react';

/** What a drag within the window carries: its kind, and the value that belongs to it. */
export type DragData<Values> = { [Kind in keyof Values]: { kind: Kind; value: Values[Kind] } }[keyof Values];

/**
 * The kinds of things that an editor lets people drag, by the type of their data. A page may read a drag's data only where it
 * drops, so what was let go is remembered.
 */
export function dragKinds<Values extends object>(types: Readonly<Record<keyof Values, string>>) {
  let dragged: DragData<Values> | undefined;
  return {
    /** Fills a drag that begins: `onDragStart={(event) => setDragData(event, 'item', item.id)}`. */
    setDragData<Kind extends keyof Values>({ dataTransfer }: Pick<DragEvent, 'dataTransfer'>, kind: Kind, value: Values[Kind]): void {
      dragged = { kind, value };
      dataTransfer.setData(types[kind], typeof value === 'string' ? value : JSON.stringify(value));
      dataTransfer.effectAllowed = 'copy';
    },
    /** What a drag over the page carries, on its way and at its end. Nothing when it comes from elsewhere. */
    dragDataOf: (dataTransfer: Pick<DataTransfer, 'types'>): DragData<Values> | undefined =>
      (dragged && dataTransfer.types.includes(types[dragged.kind]) ? dragged : undefined),
  };
}
