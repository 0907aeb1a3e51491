const HEIGHT = 72;
const QUALITY = 0.75;
/** Levels of 255 between the darkest and the brightest place of a picture by which a film is known. The pattern behind empty places has fewer. */
const LEAST_CONTRAST = 24;

function contrastOf({ data }: ImageData): number {
  const levels = data.filter((_, at) => at % 4 < 3);
  return levels.reduce((one, other) => Math.max(one, other)) - levels.reduce((one, other) => Math.min(one, other));
}

/** The preview's picture as a small JPEG for the list of projects; null while there is none, as before a film begins or after its end. */
export function thumbnailOf(picture: HTMLCanvasElement): string | null {
  if (picture.width === 0 || picture.height === 0) return null;
  const canvas = document.createElement('canvas');
  canvas.height = HEIGHT;
  canvas.width = Math.max(1, Math.round(HEIGHT * picture.width / picture.height));
  const context = canvas.getContext('2d');
  context?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  // Nothing was drawn yet since the project was opened, or the playhead stands on black.
  if (!context || contrastOf(context.getImageData(0, 0, canvas.width, canvas.height)) < LEAST_CONTRAST) return null;
  return canvas.toDataURL('image/jpeg', QUALITY);
}
