import { inTurn } from '../../app-core/files/turns';
import type { Method } from '../server';
import { Recorder } from './recorder';
import { readRecordingSpec } from './recordingSpec';
import { recordingSources } from './sources';

const recorder = new Recorder();

/** Buttons are pressed faster than FFmpeg starts and ends: each press finds what the one before it has left. */
const inOrder = (method: Method): Method => (params) => inTurn('recording', async () => method(params));

/** The program ends: what was recorded so far is finished. */
export const endRecording = inOrder(() => recorder.stop());

export const RECORDING_METHODS: Readonly<Record<string, Method>> = {
  'rec.sources': recordingSources,
  'rec.start': inOrder((params) => recorder.start(readRecordingSpec(params))),
  'rec.status': () => recorder.status(),
  'rec.pause': inOrder(() => recorder.pause()),
  'rec.resume': inOrder(() => recorder.resume()),
  'rec.stop': inOrder(() => recorder.stop()),
};
