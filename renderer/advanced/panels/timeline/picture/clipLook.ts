import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../../../src/core/model/project';
import { defaultProjectSettings } from '../../../../../src/core/model/project';
import type { Track } from '../../../../../src/core/model/sequence';
import { usualLabel } from '../../../../model/timeline/items';
import type { EditorIconName } from '../../../../ui';
import type { Look } from './palette';

/** Of clips that are switched off, and of those on tracks that are neither seen nor heard. */
const DISABLED = 0.45;
export const SILENT = 0.5;

function kindOf(track: Track, item: ProjectItem | undefined): Look {
  if (track.kind === 'audio') return item?.media && !item.media.video ? 'music' : 'voice';
  if (item?.kind === 'graphic') return 'title';
  return item?.kind === 'adjustment-layer' ? 'adjust' : 'video';
}

const isMissing = (item: ProjectItem | undefined): boolean => item?.offline === true || item?.media?.path === '';

const FIRST_LABELS = defaultProjectSettings();

/** The colour of a clip's own label or its item's. The labels that everything gets at first leave each kind its own colour. */
export function clipColor({ settings, items }: Project, track: Track, clip: Clip): Look | string {
  const item = items[clip.itemId ?? ''];
  if (isMissing(item)) return 'missing';
  const label = clip.label ?? item?.label;
  const isFirst = item !== undefined && label === usualLabel(FIRST_LABELS, item);
  return (isFirst ? undefined : settings.labels.find(({ id }) => id === label)?.color) ?? kindOf(track, item);
}

export const clipOpacity = ({ hidden, muted, kind }: Track, { enabled }: Clip): number =>
  (enabled ? 1 : DISABLED) * ((kind === 'video' ? hidden : muted) ? SILENT : 1);

/** What is written on a clip: its name where names are shown, its speed, its camera. */
export function clipWords({ items }: Project, { name, itemId, speed: { rate, reverse }, multicam }: Clip, isNamed: boolean): string {
  if (isMissing(items[itemId ?? ''])) return t('{name} is missing', { name });
  const speed = rate === 1 ? '' : ` [${Math.round((reverse ? -1 : 1) * rate * 100)}%]`;
  const camera = multicam ? ` [MC ${multicam.angle + 1}]` : '';
  return (isNamed ? name : '') + speed + camera;
}

export const clipIcon = ({ items }: Project, { itemId, frameHold }: Clip): EditorIconName | undefined =>
  (isMissing(items[itemId ?? '']) ? 'offline' : frameHold && 'frame-hold');
