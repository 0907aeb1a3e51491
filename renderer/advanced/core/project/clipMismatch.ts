import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { Rational } from '../../../../src/core/time/rational';
import type { Offer } from '../state/notices';
import { activeOf, projectCheckpoint } from '../store/edits';
import { toast } from '../store/notices';
import { getState, subscribe } from '../store/store';

const pictureIds = ({ videoTracks }: Sequence) => videoTracks.flatMap(({ clips }) => clips.map(({ id }) => id));
const hasPictures = ({ videoTracks }: Sequence) => videoTracks.some(({ clips }) => clips.length > 0);

const shapeOf = (width: number, height: number, { num, den }: Rational) =>
  t('{width} × {height} at {rate} fps', { width: String(width), height: String(height), rate: fixed(num / den, 3, 0) });

/** Size and rate of what a film or a sequence shows; nothing of what has none of its own, such as a photo. */
function ownShape({ sequences }: Project, { media, interpret, sequenceId }: ProjectItem): string | undefined {
  const nested = sequences[sequenceId ?? '']?.settings;
  if (nested) return shapeOf(nested.frameWidth, nested.frameHeight, nested.timebase);
  if (!media?.video || media.still) return undefined;
  const isTurned = Math.abs(media.video.rotation ?? 0) % 180 === 90;
  const { width, height, frameRate } = media.video;
  return shapeOf(isTurned ? height : width, isTurned ? width : height, interpret?.frameRate ?? frameRate);
}

/** What an item is, and what a sequence is, where they differ. */
export function mismatchOf(project: Project, item: ProjectItem | undefined, { settings }: Pick<Sequence, 'settings'>): { clip: string; sequence: string } | undefined {
  const clip = item && ownShape(project, item);
  const sequence = shapeOf(settings.frameWidth, settings.frameHeight, settings.timebase);
  return clip === undefined || clip === sequence ? undefined : { clip, sequence };
}

const firstItem = ({ items }: Project, { videoTracks }: Sequence) => items[videoTracks.find(({ clips }) => clips.length > 0)?.clips[0]?.itemId ?? ''];

/** What a notice says of an item that begins a film of another size or rate, and what it offers. Nothing for who doesn't want to be told. */
export function mismatchNotice(item: ProjectItem | undefined, sequence: Sequence): { text: string; offer: Offer } | undefined {
  const { project, prefs } = getState();
  const mismatch = prefs.timeline.showClipMismatchWarningDialog ? mismatchOf(project, item, sequence) : undefined;
  return mismatch && {
    text: t('This clip is {clip}, and the sequence {sequence}.', mismatch),
    offer: { commandId: 'file.new.sequenceFromClip', args: { itemId: item!.id } },
  };
}

/** Tells the person when the first film that comes into a sequence has another size or rate, until the answer is called. */
export function watchFirstClips(): () => void {
  const look = () => ({ session: projectCheckpoint().session, sequence: activeOf(getState().project) });
  let last = look();
  /** The clips of a sequence that lost all of them: undo brings them back. */
  let taken: readonly string[] = [];
  return subscribe(() => {
    const before = last;
    const { project } = getState();
    if (activeOf(project) === before.sequence) return;
    last = look();
    const { sequence } = last;
    if (before.session !== last.session || !sequence || sequence.id !== before.sequence?.id) return;
    if (hasPictures(before.sequence)) {
      if (!hasPictures(sequence)) taken = pictureIds(before.sequence);
      return;
    }
    const isFirst = hasPictures(sequence) && !pictureIds(sequence).some((id) => taken.includes(id));
    const notice = isFirst ? mismatchNotice(firstItem(project, sequence), sequence) : undefined;
    if (notice) toast('warning', notice.text, undefined, notice.offer);
  });
}
