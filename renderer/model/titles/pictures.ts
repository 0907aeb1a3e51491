import type { FrameSource } from '../../../src/core/model/frameGraph';
import type { Graphic } from '../../../src/core/model/graphics';
import type { Project } from '../../../src/core/model/project';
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

/** The paths of the pictures in all titles that a project has. Deleted ones leave their records behind. */
export const titlePictures = ({ items, graphics }: Pick<Project, 'items' | 'graphics'>): string[] =>
  [...new Set(Object.values(items).flatMap(({ graphicId = '' }) => (graphics[graphicId] ? pictureFiles(graphics[graphicId]) : [])))];

/** Gives titles other files in the places of pictures that they hold. */
export function relinkPictures(titles: readonly Graphic[], found: ReadonlyMap<string, string>): void {
  for (const layer of titles.flatMap(({ layers }) => flattenLayers(layers))) {
    const path = found.get(layer.filePath ?? '');
    if (path !== undefined) layer.filePath = path;
  }
}

/** What to fetch for a picture in a title: it is a photo like any other. */
export const pictureSource = (path: string): FrameSource => ({ itemId: '', sourceFrame: 0, path, still: true });
