import { useState } from 'react';
import type { DragEvent } from 'react';

export interface DropTarget {
  key: string;
  drop(): void;
}

/** For lists whose entries take what is dragged onto them: the key of the one under the pointer, and the list's handlers. */
export function useDropTarget(targetAt: (event: DragEvent) => DropTarget | undefined) {
  const [taking, setTaking] = useState<string>();
  const look = (event: DragEvent): DropTarget | undefined => {
    const target = targetAt(event);
    if (target) {
      event.preventDefault();
      event.stopPropagation();
    }
    return target;
  };
  const follow = (event: DragEvent) => setTaking(look(event)?.key);
  return [taking, {
    onDragEnter: follow,
    onDragOver: follow,
    onDragLeave: () => setTaking(undefined),
    onDrop(event: DragEvent) {
      setTaking(undefined);
      look(event)?.drop();
    },
  }] as const;
}
