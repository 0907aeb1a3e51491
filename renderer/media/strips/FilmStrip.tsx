import { memo } from 'react';
import type { Clip } from '../../../src/core/model/clip';
import { remappedSourceFrame } from '../../model/time/sourceMoment';
import './strips.css';
import { useNearestThumbnail } from './thumbnails';

/** Pixels that a picture of the strip takes at most. */
const TILE = 96;

/** A part of a clip's box, in pixels from its left edge. */
export interface Part {
  from: number;
  to: number;
}

/** The seconds of the source that a clip shows at a share of its length, to half a second. */
const secondsAt = (clip: Clip, share: number, fps: number): number =>
  Math.round(remappedSourceFrame(clip, clip.start + share * clip.duration) / fps * 2) / 2;

const Tile = memo(({ path, seconds, left, width }: { path: string; seconds: number; left: number; width: number }) => {
  const picture = useNearestThumbnail(path, seconds);
  return <i style={{ left, width, backgroundImage: picture ? `url(${picture})` : undefined }} />;
});

interface FilmStripProps extends Part {
  path: string;
  clip: Clip;
  /** Of the whole box. */
  width: number;
  isStill: boolean;
  /** Frames a second. */
  fps: number;
}

/** Pictures from a clip, side by side. Only those in the visible part of the box are made. */
export function FilmStrip({ path, clip, width, isStill, fps, from, to }: FilmStripProps) {
  const count = Math.max(1, Math.ceil(width / TILE));
  const each = width / count;
  const first = Math.max(0, Math.floor(from / each));
  const tiles = Array.from({ length: Math.max(0, Math.min(count, Math.ceil(to / each)) - first) }, (_, index) => first + index);
  return (
    <span className="media-strip">
      {tiles.map((index) => (
        <Tile
          key={index} path={path} left={index * each} width={each}
          seconds={isStill ? 0 : secondsAt(clip, (index + 0.5) / count, fps)}
        />
      ))}
    </span>
  );
}
