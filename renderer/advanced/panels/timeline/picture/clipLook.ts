import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { defaultProjectSettings } from '../../../../../src/core/model/project';
import type { Track } from '../../../../../src/core/model/sequence';
import { isMissing } from '../../../../model/housekeeping/offlineItems';
import { usualLabel } from '../../../../model/timeline/items';
import type { EditorIconName } from '../../../../ui';
import type { LanesView } from './lanesView';
import type { Look } from './palette';

type Shown = Pick<LanesView, 'project' | 'lost'>;

/** Of clips that are switched off, and of those on tracks that are neither seen nor heard. */
const DISABLED = 0.45;
export const SILENT = 0.5;

/** A song has two sides. Whoever speaks into a recorder mostly has one, and goes with the sound of the pictures. */
const isSong = (item: ProjectItem | undefined): boolean => item?.media !== undefined && !item.media.video && item.media.audio[0]?.channels !== 1;

function kindOf(track: Track, { movriSound }: Clip, item: ProjectItem | undefined): Look {
  if (track.kind === 'audio') return movriSound ?? (isSong(item) ? 'music' : 'dialogue');
  if (item?.kind === 'graphic') return 'title';
  return item?.kind === 'adjustment-layer' ? 'adjust' : 'video';
}

/** A copy made for editing plays in the place of a file that is gone. */
const lacksFile = (item: ProjectItem | undefined, lost: ReadonlySet<string>): boolean => item !== undefined && isMissing(item, item.proxyPath ? undefined : lost);

const FIRST_LABELS = defaultProjectSettings();

/** The colour of a clip's own label or its item's. The labels that everything gets at first leave each kind its own colour. */
export function clipColor({ project: { settings, items }, lost }: Shown, track: Track, clip: Clip): Look | string {
  const item = items[clip.itemId ?? ''];
  if (lacksFile(item, lost)) return 'missing';
  const label = clip.label ?? item?.label;
  const isFirst = item !== undefined && label === usualLabel(FIRST_LABELS, item);
  return (isFirst ? undefined : settings.labels.find(({ id }) => id === label)?.color) ?? kindOf(track, clip, item);
}

export const clipOpacity = ({ hidden, muted, kind }: Track, { enabled }: Clip): number =>
  (enabled ? 1 : DISABLED) * ((kind === 'video' ? hidden : muted) ? SILENT : 1);

/** What is written on a clip: its name where names are shown, its speed, its camera. */
export function clipWords({ project: { items }, lost }: Shown, { name, itemId, speed: { rate, reverse }, multicam }: Clip, isNamed: boolean): string {
  if (lacksFile(items[itemId ?? ''], lost)) return t('{name} is missing', { name });
  const speed = rate === 1 ? '' : ` [${Math.round((reverse ? -1 : 1) * rate * 100)}%]`;
  const camera = multicam ? ` [MC ${multicam.angle + 1}]` : '';
  return (isNamed ? name : '') + speed + camera;
}

export const clipIcon = ({ project: { items }, lost }: Shown, { itemId, frameHold }: Clip): EditorIconName | undefined =>
  (lacksFile(items[itemId ?? ''], lost) ? 'offline' : frameHold && 'frame-hold');
