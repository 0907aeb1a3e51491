import type { FrameSource } from '../../../src/core/model/frameGraph';
import type { Graphic } from '../../../src/core/model/graphics';
import { flattenLayers } from './layerTree';

/** Edits replace what they change, so a record keeps its answer. */
const known = new WeakMap<Graphic, readonly string[]>();

/** The paths of the pictures that a title holds. */
export function pictureFiles(graphic: Graphic): readonly string[] {
  let files = known.get(graphic);
  if (!files) {
    files = flattenLayers(graphic.layers).flatMap(({ filePath }) => filePath ?? []);
    if (Object.isFrozen(graphic)) known.set(graphic, files);
  }
  return files;
}

/** What to fetch for a picture in a title: it is a photo like any other. */
export const pictureSource = (path: string): FrameSource => ({ itemId: '', sourceFrame: 0, path, still: true });
