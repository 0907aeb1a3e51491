import type { Clip } from '../../../src/core/model/clip';
import type { EditContext } from '../timeline/edit';
import { allTracks } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { itemOf } from '../timeline/shownClip';

export interface ClipQuery {
  query: string;
  /** Where it is looked for; absent: everywhere. */
  column?: 'all' | 'name' | 'label' | 'comment';
  matchCase?: boolean;
}

/** The clips whose texts contain the query, track after track. An empty one finds every clip that has such a text. */
export function findClips({ project, sequence }: EditContext, { query, column = 'all', matchCase = false }: ClipQuery): Clip[] {
  const folded = (text: string) => (matchCase ? text : text.toLowerCase());
  const sought = folded(query);
  const labels = new Map(project.settings.labels.map(({ id, name }) => [id, name]));
  const textsOf = (clip: Clip) => {
    const item = itemOf(project, clip.itemId);
    const texts = { name: [clip.name, item?.name], label: [labels.get(clip.label ?? '') ?? clip.label], comment: [item?.comment] };
    return column === 'all' ? Object.values(texts).flat() : texts[column];
  };
  return allTracks(forReading(sequence)).flatMap(({ clips }) =>
    clips.filter((clip) => textsOf(clip).some((text) => text && folded(text).includes(sought))));
}
