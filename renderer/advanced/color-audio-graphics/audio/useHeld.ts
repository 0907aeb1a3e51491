import { useEffect, useRef, useState } from 'react';

export interface HeldValueProps {
  value: number;
  /**
   * Comes with every display frame while a hand holds the control, moved or not, so that a film that plays can record it;
   * else once with every new value.
   */
  onChange(value: number): void;
  /** The value was let go. False: Escape has dropped the movement, and given the value from before. */
  onRelease?(isKept: boolean): void;
}

/** A value that is written for as long as a hand holds it. */
export function useHeld({ value, onChange, onRelease }: HeldValueProps) {
  const [held, setHeld] = useState<number | null>(null);
  const hand = useRef<{ value: number; before: number; frame: number; release?: HeldValueProps['onRelease'] } | null>(null);
  const leave = () => {
    if (hand.current) cancelAnimationFrame(hand.current.frame);
    hand.current = null;
    setHeld(null);
  };
  // A control that goes while it is held is let go.
  useEffect(() => () => {
    if (!hand.current) return;
    cancelAnimationFrame(hand.current.frame);
    hand.current.release?.(true);
  }, []);

  const set = (next: number) => {
    leave();
    onChange(next);
    onRelease?.(true);
  };
  return {
    shown: held ?? value,
    isHeld: () => hand.current !== null,
    hold(next = value) {
      if (hand.current) hand.current.value = next;
      else {
        const own = { value: next, before: value, frame: 0, release: onRelease };
        const write = () => {
          onChange(own.value);
          own.frame = requestAnimationFrame(write);
        };
        own.frame = requestAnimationFrame(write);
        hand.current = own;
      }
      setHeld(next);
    },
    /** Does nothing when nothing is held. */
    letGo() {
      if (hand.current) set(hand.current.value);
    },
    drop() {
      if (!hand.current) return;
      const { before } = hand.current;
      leave();
      onChange(before);
      onRelease?.(false);
    },
    set,
  };
}
