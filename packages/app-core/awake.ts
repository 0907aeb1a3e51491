/** In how many parts a wait is counted. */
const PARTS = 60;

/**
 * Calls back after so many milliseconds, of which a sleep of the computer counts one part: on some systems, timers run on
 * meanwhile, and whoever was asked would be given up before they could answer. Answers how to stop that.
 */
export function afterAwake(milliseconds: number, call: () => void): () => void {
  let [timer, left]: [ReturnType<typeof setTimeout> | undefined, number] = [undefined, PARTS];
  const wait = () => { timer = setTimeout(() => (--left > 0 ? wait() : call()), milliseconds / PARTS); };
  wait();
  return () => clearTimeout(timer);
}
