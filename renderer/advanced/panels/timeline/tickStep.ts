/** Pixels that lie between two ticks at least. */
const ROOM = 90;
const FRAMES = [1, 5, 10, 25, 50];
const SECONDS = [1, 2, 5, 10, 30, 60, 300, 600, 1800, 3600, 10_800, 43_200, 86_400];

/** Frames between two ticks of the ruler, not always whole; `scale` is frames per pixel. */
export function tickStep(scale: number, fps: number): number {
  const steps = [...FRAMES, ...SECONDS.map((seconds) => seconds * fps)];
  return steps.find((step) => step / scale > ROOM) ?? steps.at(-1)!;
}
