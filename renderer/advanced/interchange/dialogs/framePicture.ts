import type { Project } from '../../../../src/core/model/project';
import type { Film } from '../../../audio/soundMixer';
import { prepareProject } from '../../../media/export/exportedProject';
import { filmedBy } from '../../../media/export/filmedFrames';
import { PixelCamera } from '../../../media/export/pixelCamera';
import type { SourceFrameCache } from '../../../media/frames/sourceFrameCache';
import { buildFrameGraph } from '../../../model/frameGraph/buildFrameGraph';
import { frameShape, squareGrowth } from '../../../model/frameGraph/frameShape';
import { sourcesOf } from '../../../model/frameGraph/sources';
import { exportDrawer, exportRenderer } from '../../media/export/exportDrawer';

/** Of JPEG files, 0 to 1: nobody sees what is lost. */
const QUALITY = 0.95;

/** The project with no other files than those that a frame shows: what else is missing is no hindrance. */
function forFrame({ project, sequence }: Film, frame: number): Project {
  const paths = new Set(sourcesOf(buildFrameGraph(project, sequence, frame)).map(({ path }) => path));
  const items = Object.entries(project.items).filter(([, { media }]) => !media || paths.has(media.path));
  return { ...project, items: Object.fromEntries(items) };
}

/** A frame of a film as its export shows it. Fails when anything that it shows can't be had. */
async function pictureOf(film: Film, frame: number, frames: SourceFrameCache): Promise<OffscreenCanvas> {
  const { sequence } = film;
  const { frameWidth: width, frameHeight: height } = sequence.settings;
  const canvas = new OffscreenCanvas(width, height);
  const shot = { project: await prepareProject(forFrame(film, frame), frames), sequence, width, height };
  const camera = new PixelCamera(shot, frames, exportDrawer(exportRenderer()), 'black');
  for await (const picture of filmedBy(camera, shot, [{ start: frame, end: frame + 1 }], frames)) {
    canvas.getContext('2d')!.putImageData(picture, 0, 0);
  }
  // Image files have square pixels.
  const high = height * squareGrowth(sequence.settings.pixelAspect);
  const shown = new OffscreenCanvas(Math.round(high * frameShape(sequence.settings)), Math.round(high));
  if (shown.width === width && shown.height === height) return canvas;
  shown.getContext('2d')!.drawImage(canvas, 0, 0, shown.width, shown.height);
  return shown;
}

/** A frame of a film as the bytes of a PNG or JPEG file. */
export async function framePicture(film: Film, frame: number, type: 'image/png' | 'image/jpeg', frames: SourceFrameCache): Promise<Uint8Array> {
  const canvas = await pictureOf(film, frame, frames);
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality: QUALITY })).arrayBuffer());
}
