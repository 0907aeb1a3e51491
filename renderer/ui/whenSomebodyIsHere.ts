/** Calls back once the person moves a hand: who is away sees nothing. */
export function whenSomebodyIsHere(then: () => void): void {
  if (typeof window === 'undefined') {
    then();
    return;
  }
  const signs = ['pointermove', 'pointerdown', 'keydown'] as const;
  const see = () => {
    for (const sign of signs) window.removeEventListener(sign, see, true);
    then();
  };
  for (const sign of signs) window.addEventListener(sign, see, true);
}
