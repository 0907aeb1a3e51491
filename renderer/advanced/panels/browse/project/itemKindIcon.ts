/*
 * Picks the icon of a project item: offline goes before the kind, then come the exceptions, then
 * the icon named like the kind, then 'file'.
 */
import type { ItemKind, ProjectItem } from '../../../../../src/core/model/project';
import type { EditorIconName } from '../../../../ui';
import { EDITOR_ICON_NAMES } from '../../../../ui';

const OTHERS: Partial<Record<ItemKind, EditorIconName>> = { graphic: 'text' };

/** Most kinds have an icon of their own name. */
export function itemKindIcon({ kind, offline }: Pick<ProjectItem, 'kind' | 'offline'>): EditorIconName {
  return offline ? 'offline' : OTHERS[kind] ?? EDITOR_ICON_NAMES.find((name) => name === kind) ?? 'file';
}
