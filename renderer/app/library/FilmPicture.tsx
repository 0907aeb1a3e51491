import { useState } from 'react';
import type { CSSProperties, ReactNode } from 'react';
import { useSteadyPicture } from '../../media/strips/steadyPicture';
import { useThumbnail } from '../../media/strips/thumbnails';
import type { FilePicture } from '../../model/frameGraph/frameSource';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { useStore } from '../store/useStore';
import { usePlayheadThumbnail } from './playheadThumbnail';

/** The playhead, which stands still here while the film plays: pictures for tiles would hold up those of the film. */
function useRestingPlayhead(): number {
  const playhead = useStore((state) => state.playhead);
  const playing = useStore((state) => state.playing);
  const [resting, setResting] = useState(playhead);
  if (!playing && playhead !== resting) setResting(playhead);
  return playing ? resting : playhead;
}

interface FilmPictureProps {
  /** The main lane's picture at the playhead when absent. */
  shot?: FilePicture;
  children: ReactNode;
}

/**
 * Lends a picture of the film to every `library-picture` inside. Only this frame is drawn anew when the picture changes,
 * not the tiles.
 */
export function FilmPicture({ shot, children }: FilmPictureProps) {
  const project = useStore((state) => state.project);
  const playhead = useRestingPlayhead();
  const own = useThumbnail(shot?.path, shot?.seconds);
  const atPlayhead = usePlayheadThumbnail(own ? null : project, playhead);
  const picture = useSteadyPicture(own ?? atPlayhead, project !== null && mainTrack(seqOf(project)).clips.length > 0);
  const style = { '--library-picture': picture ? `url(${picture})` : 'none' } as CSSProperties;
  return <div className="library-film" style={style}>{children}</div>;
}
