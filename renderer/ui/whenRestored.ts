/** Calls when a canvas has to be drawn anew, as a lost graphics card took along what it showed, until the answer is called. */
export function whenRestored(canvas: HTMLCanvasElement, draw: () => void): () => void {
  canvas.addEventListener('contextrestored', draw);
  return () => canvas.removeEventListener('contextrestored', draw);
}
