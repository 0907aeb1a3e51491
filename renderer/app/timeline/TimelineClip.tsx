import { memo } from 'react';
import { fixed, t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import { formatTime } from '../../bridge/formatTime';
import type { Part } from '../../media/strips/FilmStrip';
import { getFades } from '../../model/effects/fades';
import type { SimpleRole } from '../../model/simple/clips';
import { getVolume } from '../../model/simple/volume';
import { clipEnd } from '../../model/timeline/lookup';
import type { IconName } from '../../ui';
import { classes, Icon } from '../../ui';
import { ClipMedia } from './ClipMedia';

/** Boxes narrower than this show nothing but their colour, and have no edges to hold; from the next widths on their icon, the name in its place, and both. Pixels. */
const LEAST_FACE = 14;
const LEAST_ICON = 34;
const LEAST_NAME = 44;
const LEAST_BOTH = 76;

export interface ClipFaceProps extends Part {
  clip: Clip;
  role: SimpleRole;
  item?: ProjectItem;
  /** Its file doesn't exist. */
  missing: boolean;
  /** Pixels of the box, and of a second. */
  width: number;
  zoom: number;
  /** Frames a second. */
  fps: number;
}

function iconOf({ clip, role, missing }: ClipFaceProps): IconName {
  if (missing) return 'offline';
  if (role === 'text') return 'text';
  if (role === 'photo') return 'image';
  if (role === 'music') return 'music';
  if (clip.kind !== 'audio') return 'film';
  return role === 'voice' && !clip.linkId ? 'mic' : 'wave';
}

/** What a clip's box says: its name, and what is special about it. */
function wordsOn({ clip, role, missing }: Pick<ClipFaceProps, 'clip' | 'role' | 'missing'>): string {
  const { name, speed: { rate } } = clip;
  const words = missing ? t('{name} is missing', { name }) : role === 'music' ? t('{name}, volume {v}%', { name, v: getVolume(clip) }) : name;
  return rate === 1 ? words : `${words} ${fixed(rate, 2, 0)}×`;
}

/** The words on a clip. Whatever isn't its name is drawn by the stylesheet, since the button's own name lacks it. */
function Words(props: ClipFaceProps) {
  const words = wordsOn(props);
  if (words === props.clip.name) return <span className="mv-cut" dir="auto">{words}</span>;
  return <span className="mv-cut mv-told timeline-words" dir={document.documentElement.dir} data-words={words} />;
}

function FadeShades({ clip, width, zoom }: ClipFaceProps) {
  const { fadeIn, fadeOut } = getFades(clip);
  const shade = (side: 'in' | 'out', seconds: number) => seconds > 0
    && <span className={`timeline-fade is-${side}`} style={{ width: Math.min(width / 2, seconds * zoom) }} />;
  return <>{shade('in', fadeIn)}{shade('out', fadeOut)}</>;
}

/** What is seen of a clip: pictures or sound, its name, its fades. */
export function ClipFace(props: ClipFaceProps) {
  const { clip, item, missing, width, fps, from, to } = props;
  if (width < LEAST_FACE) return null;
  return (
    <>
      {item && !missing && <ClipMedia {...{ clip, item, width, fps, from, to }} />}
      <FadeShades {...props} />
      {width >= LEAST_ICON && (
        <span className="timeline-label">
          {(missing || width < LEAST_NAME || width >= LEAST_BOTH) && <Icon name={iconOf(props)} size={12} />}
          {width >= LEAST_NAME && <Words {...props} />}
        </span>
      )}
    </>
  );
}

/** The class of a clip's box, which gives it its colours. */
export const clipClass = (clip: Clip, role: SimpleRole, missing: boolean): string => classes(
  'timeline-clip', `is-${role}`, clip.kind === 'audio' && 'is-heard', missing && 'is-missing', !clip.enabled && 'is-dimmed',
);

interface TimelineClipProps extends ClipFaceProps {
  left: number;
  /** The left edge of what is in sight may go through it. */
  crossing: boolean;
  selected: boolean;
  /** The lane is locked: no edge can be grabbed. */
  locked: boolean;
  /** Drawn as the box that something will fill. */
  landing: boolean;
  /** What is held over it would land on it. */
  taking: boolean;
}

/** A clip on its lane. The timeline hears presses, keys and drags for all of them. */
export const TimelineClip = memo(({ left, crossing, selected, locked, landing, taking, ...face }: TimelineClipProps) => {
  const { clip, role, missing, width, fps } = face;
  const { id, name, start } = clip;
  const label = t('{name}, {start} to {end}', { name, start: formatTime(start / fps), end: formatTime(clipEnd(clip) / fps) });
  const words = wordsOn(face);
  const isBare = width < LEAST_FACE;
  return (
    <button
      type="button" data-clip={id} aria-pressed={selected} aria-label={label} aria-description={words === name ? undefined : words} style={{ left, width }}
      className={classes(clipClass(clip, role, missing), isBare && 'is-bare', crossing && 'is-crossing', landing && 'is-landing', taking && 'is-taking')}
    >
      <ClipFace {...face} />
      {!locked && !isBare && <><span className="timeline-edge" data-side="start" /><span className="timeline-edge" data-side="end" /></>}
    </button>
  );
});
