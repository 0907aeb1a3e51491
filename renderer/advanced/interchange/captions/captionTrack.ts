import { lazyTable } from '../../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { CaptionTrack } from '../../../../src/core/model/captions';
import { newId } from '../../../../src/core/model/ids';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { captionStyleFor } from '../../../model/captions/captionStyle';

/** What a caption track is made for. A label: files are written the same for all. */
export const captionStandards = lazyTable(() => [
  { id: 'subtitle', label: t('Subtitle') },
  { id: 'cea-708', label: 'CEA-708' },
  { id: 'cea-608', label: 'CEA-608' },
  { id: 'open', label: t('Open Captions') },
  { id: 'teletext', label: t('Teletext') },
]);

/** The channels of television's captions: those of CEA-608, then those of CEA-708. */
export const captionStreams = lazyTable(() => [
  ...['CC1', 'CC2', 'CC3', 'CC4'].map((value) => ({ value, label: value })),
  ...[1, 2, 3].map((n) => ({ value: `Service ${n}`, label: t('Service {n}', { n }) })),
]);

export function createCaptionTrack(fields: Partial<CaptionTrack> = {}): CaptionTrack {
  return {
    id: newId('cap'),
    name: t('Captions'),
    format: 'subtitle',
    stream: 'CC1',
    language: 'en',
    cues: [],
    locked: false,
    hidden: false,
    maxLineLength: 42,
    minDurationSeconds: 1,
    gapFrames: 2,
    lines: 1,
    ...fields,
  };
}

/** A new track at the end of the sequence's, in the project's caption style. Its name counts the tracks unless one is given. */
export function addCaptionTrack(project: Project, sequence: Sequence, fields: Partial<CaptionTrack> = {}): CaptionTrack {
  const track = createCaptionTrack({
    name: t('Captions {n}', { n: sequence.captionTracks.length + 1 }),
    styleId: captionStyleFor(project).id,
    ...fields,
  });
  sequence.captionTracks.push(track);
  return track;
}

/** Such as "3 captions". */
export const captionCount = ({ cues: { length: count } }: CaptionTrack): string => (count === 1 ? t('1 caption') : t('{count} captions', { count }));
