import { memo } from 'react';
import type { CSSProperties } from 'react';
import type { Clip } from '../../../src/core/model/clip';
import type { FilePicture } from '../../model/frameGraph/frameSource';
import { classes } from '../../ui';
import './strips.css';
import { useNearestThumbnail } from './thumbnails';

/** Pixels that a picture of the strip takes at most. */
const TILE = 96;

/** A part of a clip's box, in pixels from its left edge. */
export interface Part {
  from: number;
  to: number;
}

const Tile = memo(({ path, seconds, left, width }: FilePicture & { left: number; width: number }) => {
  const picture = useNearestThumbnail(path, seconds);
  return <i style={{ left, width, backgroundImage: picture ? `url(${picture})` : undefined }} />;
});

/** How a clip lays what its file shows. */
export interface Turn {
  /** Clockwise. */
  quarters: number;
  flipH: boolean;
  flipV: boolean;
}

const styleOf = ({ quarters, flipH, flipV }: Turn) =>
  ({ '--turn': `rotate(${90 * quarters}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})` }) as CSSProperties;

interface FilmStripProps extends Part {
  clip: Clip;
  /** Of the whole box. */
  width: number;
  /** What the clip shows at a frame of its sequence, which may lie between two. */
  pictureAt(frame: number): FilePicture | undefined;
  /** Absent: as it is. */
  turn?: Turn;
}

/** Pictures from a clip, side by side. Only those in the visible part of the box are made. */
export function FilmStrip({ clip: { start, duration }, width, pictureAt, from, to, turn }: FilmStripProps) {
  const count = Math.max(1, Math.ceil(width / TILE));
  const each = width / count;
  const first = Math.max(0, Math.floor(from / each));
  const tiles = Array.from({ length: Math.max(0, Math.min(count, Math.ceil(to / each)) - first) }, (_, index) => first + index);
  return (
    <span className={classes('media-strip', turn && 'is-turned', turn && turn.quarters % 2 !== 0 && 'is-on-side')} style={turn && styleOf(turn)}>
      {tiles.map((index) => {
        const picture = pictureAt(start + (index + 0.5) / count * duration);
        // Neighbours share a picture within half a second.
        return picture && <Tile key={index} path={picture.path} seconds={Math.round(picture.seconds * 2) / 2} left={index * each} width={each} />;
      })}
    </span>
  );
}
