import type { FrameSource } from '../../../../src/core/model/frameGraph';
import type { Film } from '../../../audio/soundMixer';
import type { PictureState, Screen } from '../../../media/frames/framePlayer';
import { FramePlayer } from '../../../media/frames/framePlayer';
import { drawnSides } from '../../../model/frameGraph/sides';
import { projectFrames } from '../files';
import { holdDrawer, monitorDrawer } from './drawer';

/** Pixels across of a picture that colours are measured in. */
export const MEASURED_WIDTH = 240;

export interface MeasuredFrame {
  picture: ImageData;
  /** Whether anything is seen in it. */
  isEmpty: boolean;
  /** Pictures that can't be had: they are left out. */
  missing: readonly FrameSource[];
}

const hasNoFile = ({ path, proxyPath, generator, nested }: FrameSource) => !path && !proxyPath && !generator && !nested;

/**
 * A frame of any film in a small picture, for whoever judges colours. It waits for pictures that aren't there yet. For
 * what a monitor shows at the moment there is `TargetPlayer.measure`.
 */
export async function measureFrame(
  { project, sequence }: Film, frame: number, background: 'black' | 'transparent' = 'black',
): Promise<MeasuredFrame | undefined> {
  const { frameWidth, frameHeight } = sequence.settings;
  const scale = Math.min(1, MEASURED_WIDTH / Math.max(1, frameWidth));
  const side = (length: number) => Math.max(2, Math.round(length * scale));
  let picture: ImageData | undefined;
  let state: PictureState | undefined;
  const screen: Screen = {
    onRestored: undefined,
    prepare: (graph, options) => monitorDrawer().prepare(graph, options),
    compile: () => Promise.resolve(),
    render: async (graph, options) => { picture = await monitorDrawer().image(graph, options); },
    dispose: () => undefined,
  };
  const letGo = holdDrawer(() => undefined);
  const player = new FramePlayer(projectFrames, screen);
  player.onState = (now) => { state = now; };
  try {
    player.setShot({ project, sequence, width: side(frameWidth), height: side(frameHeight), look: { background } });
    await player.show(frame);
  } finally {
    player.dispose();
    letGo();
  }
  if (!picture || !state) return undefined;
  const { graph, missing } = state;
  return { picture, isEmpty: graph.layers.length === 0, missing: [...missing, ...drawnSides(graph).map(({ side }) => side.source).filter(hasNoFile)] };
}
