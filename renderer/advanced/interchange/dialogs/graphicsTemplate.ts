import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, SavedTextStyle } from '../../../../src/core/model/graphics';
import { newId } from '../../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { completeGraphic } from '../../../../src/core/project/completeGraphic';
import { appearance, graphic, textStyle, timebase } from '../../../../src/core/project/damage';
import { isRecord, isTooDeep, mapOf, positive, record, text } from '../../../../src/core/project/shape';
import { addItemToBin } from '../../../model/timeline/items';

/** Ending of the files, without its point. */
export const graphicTemplateExtension = 'corvelgraphic';

const KIND = 'corvel-graphics-template';

/** How long a title was when its keyframes were made, and at which rate they count. */
type TitleTime = Pick<ProjectItem, 'durationFrames' | 'frameRate'>;

/** A title that can be put into any project. */
export interface GraphicsTemplateFile extends TitleTime {
  kind: typeof KIND;
  version: 1;
  name: string;
  document: Graphic;
  /** By id. */
  textStyles: Record<string, SavedTextStyle>;
}

/** What is written for a title of the project. */
export function graphicsTemplateText({ items, graphics }: Project, graphicId: string, name: string, styles: Project['textStyles']): string {
  const { durationFrames, frameRate }: TitleTime = Object.values(items).find((item) => item.graphicId === graphicId) ?? {};
  const file: GraphicsTemplateFile = { kind: KIND, version: 1, name, document: graphics[graphicId]!, textStyles: styles, durationFrames, frameRate };
  return JSON.stringify(file, null, 2);
}

const template = record({ document: graphic }, {
  name: text, textStyles: mapOf(record({ textStyle, appearance }, { name: text })), durationFrames: positive, frameRate: timebase,
});

/** A template as files have it, of whatever version. */
export type StoredTemplate = Pick<GraphicsTemplateFile, 'document'> & Partial<GraphicsTemplateFile>;

/** What a template's file holds; nothing for a file of another kind. Fails for one that can't be used, with the reason. */
export function parseGraphicsTemplate(contents: string): StoredTemplate | undefined {
  const stored: unknown = JSON.parse(contents);
  if (!isRecord(stored) || stored.kind !== KIND || !stored.document) return undefined;
  const fault = isTooDeep(stored) ? 'document' : template(stored);
  if (fault !== null) throw new Error(t('The template is damaged: {place} can’t be read.', { place: fault }));
  return stored as unknown as StoredTemplate;
}

/** Adds a template's title to a bin, and its text styles in place of those that have their ids. */
export function installGraphicsTemplate(project: Project, file: StoredTemplate, binId: string): void {
  const document: Graphic = { ...completeGraphic(file.document), id: newId('graphic') };
  project.graphics[document.id] = document;
  const { name = '', durationFrames, frameRate } = file;
  addItemToBin({ project }, {
    id: newId('item'), kind: 'graphic', name: name || document.name, parentId: binId, graphicId: document.id, createdAt: Date.now(),
    ...durationFrames && frameRate && { durationFrames, frameRate },
  }, binId);
  project.textStyles = { ...project.textStyles, ...file.textStyles };
}
