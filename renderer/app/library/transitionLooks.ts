import type { CSSProperties } from 'react';

/** How two pictures lie on each other at a moment of a transition. */
export interface TransitionLook {
  incoming?: CSSProperties;
  outgoing?: CSSProperties;
  /** A colour over both. */
  colour?: CSSProperties;
}

const percent = (share: number): string => `${share * 100}%`;
/** Moves a picture by shares of its size, to the right and down. */
const moved = (x: number, y = 0): CSSProperties => ({ transform: `translate(${percent(x)}, ${percent(y)})` });
/** Shows a part of a picture: what is left out at each side, as a share of its size. */
const within = (top: number, right: number, bottom: number, left: number): CSSProperties =>
  ({ clipPath: `inset(${[top, right, bottom, left].map(percent).join(' ')})` });

const through = (backgroundColor: string) => (u: number): TransitionLook => ({
  incoming: { opacity: Math.max(0, (u - 0.5) * 2) },
  colour: { backgroundColor, opacity: 1 - Math.abs(u - 0.5) * 2 },
});

/** Where a transition stands while it rests. Halfway through a colour there would be nothing but that. */
export const restingShare = (id: string): number => (id === 'black' || id === 'white' ? 0.25 : 0.5);

/** What each transition looks like at a share `u` of its way, close to the real one and cheap. By its id. */
export const TRANSITION_LOOKS: Readonly<Record<string, (u: number) => TransitionLook>> = {
  dissolve: (u) => ({ incoming: { opacity: u } }),
  blur: (u) => ({ incoming: { opacity: u, filter: `blur(${Math.sin(u * Math.PI) * 6}px)` } }),
  black: through('black'),
  white: through('white'),
  'slide-left': (u) => ({ incoming: moved(1 - u) }),
  'slide-right': (u) => ({ incoming: moved(u - 1) }),
  'slide-up': (u) => ({ incoming: moved(0, 1 - u) }),
  'slide-down': (u) => ({ incoming: moved(0, u - 1) }),
  push: (u) => ({ incoming: moved(1 - u), outgoing: moved(-u) }),
  'push-right': (u) => ({ incoming: moved(u - 1), outgoing: moved(u) }),
  wipe: (u) => ({ incoming: within(0, 1 - u, 0, 0) }),
  'wipe-left': (u) => ({ incoming: within(0, 0, 0, 1 - u) }),
  'wipe-up': (u) => ({ incoming: within(1 - u, 0, 0, 0) }),
  'wipe-down': (u) => ({ incoming: within(0, 0, 1 - u, 0) }),
  zoom: (u) => ({ incoming: { opacity: u, transform: `scale(${0.6 + 0.4 * u})` } }),
  spin: (u) => ({ incoming: { opacity: u, transform: `rotate(${(1 - u) * 180}deg) scale(${u})` } }),
};
