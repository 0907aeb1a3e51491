import { t } from '../../../packages/app-core/i18n/translator';
import { FONTS } from '../../../src/core/model/fonts';
import type { Project } from '../../../src/core/model/project';
import { invokeMain } from '../../bridge/invoke';
import { flattenLayers } from '../titles/layerTree';

/** The fonts of a project's titles and captions. */
function fontsOf({ items, graphics, sequences, captionStyles }: Project): Set<string> {
  const layers = Object.values(items).flatMap(({ graphicId = '' }) => flattenLayers(graphics[graphicId]?.layers ?? []));
  const hasCaptions = Object.values(sequences).some(({ captionTracks }) => captionTracks.length > 0);
  return new Set([...layers.flatMap(({ textStyle }) => textStyle ?? []), ...hasCaptions ? Object.values(captionStyles) : []].map(({ fontFamily }) => fontFamily));
}

/** What a person is told of texts that are drawn in other letters here, if there are any: fonts stay on the computer that has them. */
export async function lostFonts(project: Project): Promise<string | undefined> {
  const own: readonly string[] = FONTS;
  const used = [...fontsOf(project)].filter((font) => !own.includes(font));
  const installed = used.length > 0 ? await invokeMain<readonly string[]>('sx:media.fonts', []).catch((): string[] => []) : [];
  const lost = used.filter((font) => !installed.includes(font));
  // As long as only the program's own fonts are known, nobody can tell which are missing.
  return lost.length === 0 || installed.length <= own.length ? undefined : t('Some texts have other letters, as these fonts are not installed: {fonts}', {
    fonts: lost.join(', '),
  });
}
