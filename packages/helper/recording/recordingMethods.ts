import type { Method } from '../server';
import { Recorder } from './recorder';
import { readRecordingSpec } from './recordingSpec';
import { recordingSources } from './sources';

export const recorder = new Recorder();

export const RECORDING_METHODS: Readonly<Record<string, Method>> = {
  'rec.sources': recordingSources,
  'rec.start': (params) => recorder.start(readRecordingSpec(params)),
  'rec.status': () => recorder.status(),
  'rec.pause': () => recorder.pause(),
  'rec.resume': () => recorder.resume(),
  'rec.stop': () => recorder.stop(),
};
