/*
 * Maps the `cap.` method names to handlers. A start reads its params before the job exists, so
 * unusable ones fail the call itself and leave no job behind.
 */
import { cancelJob, closeJob, jobStatus, startJob } from '../jobs';
import type { Method } from '../server';
import { hasRecogniser } from './recogniser';
import { captionSpeech, readSpeechJobSpec } from './speechJob';

export const SPEECH_METHODS: Readonly<Record<string, Method>> = {
  'cap.ready': () => ({ ready: hasRecogniser(), built: true, languages: ['en'] }),
  'cap.start': (params) => {
    const spec = readSpeechJobSpec(params);
    return startJob((control) => captionSpeech(spec, control));
  },
  'cap.status': jobStatus,
  'cap.cancel': cancelJob,
  'cap.close': closeJob,
};
