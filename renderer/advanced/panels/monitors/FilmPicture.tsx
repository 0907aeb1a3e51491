import { useEffect, useRef } from 'react';
import type { Film } from '../../../audio/soundMixer';
import { CanvasScreen } from '../../../media/frames/canvasScreen';
import type { Look } from '../../../media/frames/shot';
import { FramePlayer } from '../../../media/frames/framePlayer';
import { projectFrames } from '../../media/files';
import { holdDrawer, monitorDrawer } from '../../media/playback/drawer';

interface FilmPictureProps {
  film: Film;
  frame: number;
  /** Pixels that are drawn. */
  width: number;
  height: number;
  displayMode?: Look['displayMode'];
  label: string;
}

/** One frame of a film, beside what its monitor shows. Pictures that monitors hold aren't decoded again. */
export function FilmPicture({ film, frame, width, height, displayMode, label }: FilmPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const player = useRef<FramePlayer>(null);
  const shown = useRef(frame);
  useEffect(() => {
    const screen = new CanvasScreen(monitorDrawer);
    const own = player.current = new FramePlayer(projectFrames, screen);
    const letGo = holdDrawer(() => void own.show(shown.current));
    screen.showOn(canvas.current!);
    return () => {
      letGo();
      own.dispose();
      screen.dispose();
    };
  }, []);
  const { project, sequence } = film;
  useEffect(() => {
    shown.current = frame;
    player.current?.setShot({ project, sequence, width, height, look: { displayMode, background: 'checker' } });
    void player.current?.show(frame);
  }, [project, sequence, frame, width, height, displayMode]);
  return <canvas ref={canvas} role="img" aria-label={label} />;
}
