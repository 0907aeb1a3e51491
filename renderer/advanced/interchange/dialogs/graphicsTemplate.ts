import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, SavedTextStyle } from '../../../../src/core/model/graphics';
import { newId } from '../../../../src/core/model/ids';
import type { Project } from '../../../../src/core/model/project';
import { completeGraphic } from '../../../../src/core/project/completeGraphic';
import { appearance, graphic, textStyle } from '../../../../src/core/project/damage';
import { isRecord, isTooDeep, mapOf, record, text } from '../../../../src/core/project/shape';
import { addItemToBin } from '../../../model/timeline/items';

/** Ending of the files, without its point. */
export const graphicTemplateExtension = 'corvelgraphic';

const KIND = 'corvel-graphics-template';

/** A title that can be put into any project. */
export interface GraphicsTemplateFile {
  kind: typeof KIND;
  version: 1;
  name: string;
  document: Graphic;
  /** By id. */
  textStyles: Record<string, SavedTextStyle>;
}

export function graphicsTemplateText(name: string, document: Graphic, styles: Project['textStyles']): string {
  const file: GraphicsTemplateFile = { kind: KIND, version: 1, name, document, textStyles: styles };
  return JSON.stringify(file, null, 2);
}

const template = record({ document: graphic }, { name: text, textStyles: mapOf(record({ textStyle, appearance }, { name: text })) });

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
  const name = file.name || document.name;
  addItemToBin({ project }, { id: newId('item'), kind: 'graphic', name, parentId: binId, graphicId: document.id, createdAt: Date.now() }, binId);
  project.textStyles = { ...project.textStyles, ...file.textStyles };
}
