import { useApp } from '../../core/store/useApp';
import { chosenRenderer } from '../../media/playback/drawer';
import { DrawingArea } from './DrawingArea';
import './drawing.css';
import { isDrawingTool } from './drawLayer';
import { MaskOverlay } from './MaskOverlay';
import type { PictureSize } from './pictureSize';
import { TitleArea, TitleHandles } from './TitleHandles';

/** What people do on the program monitor's picture itself: draw, move and type titles, and shape masks. */
export function PictureTools(size: PictureSize) {
  const tool = useApp((state) => state.tool);
  const isPlaying = useApp(({ playback }) => playback.playing);
  // The processor draws no masks.
  const hasMasks = useApp((state) => chosenRenderer(state) !== 'software');
  return (
    <>
      {isDrawingTool(tool) && <DrawingArea {...size} tool={tool} />}
      {tool === 'selection' && <TitleArea {...size} />}
      {!isPlaying && <TitleHandles {...size} />}
      {hasMasks && !isDrawingTool(tool) && <MaskOverlay {...size} />}
    </>
  );
}
