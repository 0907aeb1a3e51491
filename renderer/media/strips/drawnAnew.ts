import { createStore } from '../../model/store/store';
import { useStore } from '../../ui';

const strips = createStore({ drawn: 0 });

/** Has strips that are in sight ask anew for what they show: their files have changed. */
export const drawStripsAnew = (): void => strips.set({ drawn: strips.get().drawn + 1 });

/** For canvases, which ask by themselves. Answers the end of the subscription. */
export const onStripsDrawnAnew = (listener: () => void): (() => void) => strips.subscribe(listener);

/** The key by which a strip asks for something of a file: another one after {@link drawStripsAnew}. */
export function useStripKey(key: string | null): string | null {
  const drawn = useStore(strips, (state) => state.drawn);
  return key === null ? null : `${key} ${drawn}`;
}
