import type { Project } from '../../../src/core/model/project';
import { createStore } from '../../model/store/store';

/** Editing copies that became ready while no editor that asked for them had their film, by their originals. */
export const readyCopies = createStore<{ byOriginal: ReadonlyMap<string, string> }>({ byOriginal: new Map() });

export const keepReadyCopy = (original: string, copy: string): void =>
  readyCopies.set({ byOriginal: new Map([...readyCopies.get().byOriginal, [original, copy]]) });

/** Lets items play from copies that they lack. False when none lacks any of these. */
export const playFrom = (copies: ReadonlyMap<string, string>) => ({ items }: Project): boolean => {
  const lacking = Object.values(items).filter(({ media, proxyPath }) => media && !proxyPath && copies.has(media.path));
  for (const item of lacking) Object.assign(item, { proxyPath: copies.get(item.media!.path), media: { ...item.media!, decodable: true } });
  return lacking.length > 0;
};

/** Gives a film the copies that are ready for it. Each goes to one film once: `take` runs the edit, and no person makes a step by that. */
export function takeReadyCopies({ items }: Project, take: (edit: (project: Project) => boolean) => void): void {
  const { byOriginal } = readyCopies.get();
  const paths = new Set(Object.values(items).map(({ media }) => media?.path));
  const left = new Map([...byOriginal].filter(([original]) => !paths.has(original)));
  if (left.size === byOriginal.size) return;
  readyCopies.set({ byOriginal: left });
  take(playFrom(byOriginal));
}
