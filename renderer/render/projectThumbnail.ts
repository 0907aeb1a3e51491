const HEIGHT = 72;
const QUALITY = 0.75;

/** The preview's picture as a small JPEG for the list of projects; null while there is none. */
export function thumbnailOf(picture: HTMLCanvasElement): string | null {
  if (picture.width === 0 || picture.height === 0) return null;
  const canvas = document.createElement('canvas');
  canvas.height = HEIGHT;
  canvas.width = Math.max(1, Math.round(HEIGHT * picture.width / picture.height));
  const context = canvas.getContext('2d');
  context?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  // Nothing was drawn yet since the project was opened: a JPEG would be black.
  if (context?.getImageData(0, 0, 1, 1).data[3] === 0) return null;
  return context && canvas.toDataURL('image/jpeg', QUALITY);
}
