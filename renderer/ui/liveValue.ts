import { useRef, useState } from 'react';

export interface LiveValueProps<Value> {
  value: Value;
  /**
   * The value follows the hand: called with every step on the way, so that the picture can follow too, and with null
   * when the movement was dropped and the stored value counts again.
   */
  onPreview?(value: Value | null): void;
  /** The value was let go: the one call that changes the project. */
  onCommit(value: Value): void;
}

/** A value of its own while a person moves a control; what arrives from outside meanwhile does not disturb it. */
export function useLiveValue<Value>({ value, onPreview, onCommit }: LiveValueProps<Value>) {
  const [live, setLive] = useState<{ value: Value } | null>(null);
  // Two events can come before React draws again.
  const latest = useRef(live);
  const keep = (next: { value: Value } | null) => {
    latest.current = next;
    setLive(next);
  };
  return {
    shown: live ? live.value : value,
    move(next: Value) {
      keep({ value: next });
      onPreview?.(next);
    },
    /** Does nothing when nothing was moved. */
    commit() {
      const last = latest.current;
      if (!last) return;
      keep(null);
      onCommit(last.value);
    },
    commitAt(next: Value) {
      keep(null);
      onCommit(next);
    },
    /** Answers whether there was a movement to drop. */
    drop(): boolean {
      if (!latest.current) return false;
      keep(null);
      onPreview?.(null);
      return true;
    },
  };
}

export type Live<Value> = ReturnType<typeof useLiveValue<Value>>;
