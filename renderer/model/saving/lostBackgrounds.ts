import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { invokeMain } from '../../bridge/invoke';

const mattesOf = ({ effects }: Clip): string[] => effects.flatMap(({ masks = [] }) => masks.flatMap(({ matte }) => matte?.file ?? []));

/**
 * What a person is told of clips whose removed background is seen again, if there are any: mattes stay on the computer that
 * made them, but for those of collected projects.
 */
export async function lostBackgrounds(clips: readonly Clip[]): Promise<string | undefined> {
  const files = [...new Set(clips.flatMap(mattesOf))];
  const lost = files.length > 0 ? await invokeMain<string[]>('media:missing', files) : [];
  const names = new Set(clips.filter((clip) => mattesOf(clip).some((file) => lost.includes(file))).map(({ name }) => name));
  return names.size === 0 ? undefined : t('The background of {names} is back. Remove it again: what told it apart is not on this computer.', {
    names: [...names].join(', '),
  });
}
