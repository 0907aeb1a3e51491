import type { ProjectItem } from '../../../../../src/core/model/project';
import { isMissing } from '../../../../model/housekeeping/offlineItems';
import { EditorIcon } from '../../../../ui';
import { useApp } from '../../../core/store/useApp';
import { itemKindIcon } from './itemKindIcon';

/** What an item is, or that its file is gone. */
export function ItemIcon({ item, size }: { item: ProjectItem; size?: number }) {
  const isGone = useApp(({ lostFiles }) => isMissing(item, lostFiles));
  return <EditorIcon name={isGone ? 'offline' : itemKindIcon(item)} size={size} />;
}
