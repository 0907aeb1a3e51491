import { stripExtension } from '../../../src/core/export/mediaExtensions';
import { safeFileName } from '../../../src/core/project/safeFileName';
import { itemOf } from '../time/shownClip';
import type { EditContext } from '../timeline/edit';

export interface ExtractAudioJob {
  itemId: string;
  sourcePath: string;
  outputPath: string;
  /** Those that the item plays, where it has some of its file's alone. */
  channels?: readonly number[];
}

/** Where the sound of each item that has a file goes, named after the item. */
export const planExtractAudio = ({ project }: Pick<EditContext, 'project'>, itemIds: readonly string[], folder: string): ExtractAudioJob[] =>
  itemIds.flatMap((itemId) => {
    const item = itemOf(project, itemId);
    const name = safeFileName(stripExtension(item?.name ?? ''));
    if (!item?.media?.path) return [];
    return { itemId, sourcePath: item.media.path, outputPath: `${folder}/${name}.wav`, channels: item.interpret?.channelMap };
  });
