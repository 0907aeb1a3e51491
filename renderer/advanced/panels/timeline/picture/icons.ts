import type { EditorIconName } from '../../../../ui';
import { EDITOR_ICONS } from '../../../../ui';

/** Icons as pictures for a canvas, in the colour of the words beside them. */
export class Icons {
  private readonly pictures = new Map<string, HTMLImageElement>();

  /** `loaded`: one is there, to be seen with the next drawing. */
  constructor(private readonly loaded: () => void) {}

  /** Nothing before it is loaded. */
  get(name: EditorIconName, color: string): HTMLImageElement | undefined {
    const key = `${name} ${color}`;
    const known = this.pictures.get(key);
    if (known) return known.complete ? known : undefined;
    const picture = new Image();
    this.pictures.set(key, picture);
    picture.addEventListener('load', this.loaded);
    const markup = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" width="32" height="32" fill="none" color="${color}" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round">${EDITOR_ICONS[name]}</svg>`;
    picture.src = `data:image/svg+xml,${encodeURIComponent(markup)}`;
    return undefined;
  }
}
