/**
 * Coverage whose shape reaches further on every side, by pixels of its own; below 0 it is smaller. `width`: pixels of a row.
 */
export function expandedMatte(coverage: Uint8Array, width: number, reach: number): Uint8Array {
  const choose = reach > 0 ? Math.max : Math.min;
  let shape = coverage;
  // A pixel further each time. Every other time corners count, too: so the shape stays nearly as round as it is.
  for (let [left, isSquare] = [Math.abs(reach), false]; left > 0; left--, isSquare = !isSquare) {
    const share = Math.min(1, left);
    const before = shape;
    shape = before.map((value, at) => {
      const x = at % width;
      const [west, east] = [x > 0 ? 1 : 0, x < width - 1 ? 1 : 0];
      const [north, south] = [at >= width ? width : 0, at + width < before.length ? width : 0];
      let chosen = choose(value, before[at - west]!, before[at + east]!, before[at - north]!, before[at + south]!);
      if (isSquare) {
        chosen = choose(chosen, before[at - north - west]!, before[at - north + east]!, before[at + south - west]!, before[at + south + east]!);
      }
      return Math.round(value + (chosen - value) * share);
    });
  }
  return shape;
}
