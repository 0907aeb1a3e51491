import type { DecodedFrame, FrameSource } from '../../../src/core/model/frameGraph';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { reportMistake } from '../../bridge/faults';
import { FrameRequestStream } from '../../media/frames/frameRequestStream';
import type { MediaReader } from '../../media/reading/mediaReader';
import { kindOf } from '../../model/media/media';
import { projectFrames } from './files';

/** Single pictures of files, for whoever draws no film. They belong to the project's: use one at once, or hold its key. */

const sourceOf = (path: string, frame: number): FrameSource => ({ itemId: '', path, sourceFrame: Math.max(0, frame), still: kindOf(path) === 'photo' });

/** A file's frame, if it is there already. */
export const cachedFrame = (path: string, frame: number): DecodedFrame | undefined => projectFrames.frameFor(sourceOf(path, frame));

/** Decoders end by themselves when nobody needs them; their reader goes with the project. */
const streams = new WeakMap<MediaReader, FrameRequestStream>();

/** A file's frame, counted at the file's own rate, with at least so many pixels. Nothing when it can't be decoded. */
export async function requestFrame(path: string, frame: number, width: number, height: number, rate: Rational): Promise<DecodedFrame | undefined> {
  const source = sourceOf(path, frame);
  const detail = { width, height };
  if (source.still) await projectFrames.still(path, detail);
  else if (!projectFrames.has(source, detail)) {
    const reader = await projectFrames.reader(path).catch((error: unknown) => reportMistake('Opening a film', error));
    if (!reader?.showsPicture) return undefined;
    const stream = streams.get(reader) ?? new FrameRequestStream(reader);
    streams.set(reader, stream);
    // In the middle of the frame: files round their times.
    const picture = await stream.request(framesToSeconds(source.sourceFrame + 0.5, rate), detail);
    if (picture) projectFrames.put(path, source.sourceFrame, picture, reader.savesPixels ? detail : undefined);
  }
  return cachedFrame(path, frame);
}
