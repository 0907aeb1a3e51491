/*
 * Records a generated tone in a real browser and checks that losing the microphone ends the
 * recording with its sound kept.
 */
import { afterEach, expect, test } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { testFilm } from '../../model/simple/testFilm';
import { simpleStore } from '../store/simpleStore';
import type { VoiceRecording } from './voiceRecorder';
import { expectVoice, recordVoice } from './voiceRecorder';

afterEach(() => simpleStore.close());

test('what was said stays when the microphone goes away', async () => {
  const main = pretendMain({ 'voice:save': () => '/voice.webm' });
  simpleStore.open(testFilm(100), null);
  const context = new AudioContext();
  const tone = new OscillatorNode(context);
  const microphone = new MediaStreamAudioDestinationNode(context);
  tone.connect(microphone);
  tone.start();
  const recording = recordVoice(microphone.stream);
  // Has to be registered before the tracks end: the recorder's stop event runs only the takes that
  // are registered by then.
  const kept = new Promise<VoiceRecording>((resolve, reject) => { expectVoice(() => recording.stop().then(resolve, reject)); });
  // Longer than the 500 ms after which the recorder hands out its first part.
  await new Promise((wait) => { setTimeout(wait, 700); });
  for (const track of microphone.stream.getTracks()) track.stop();
  expect((await kept).path).toBe('/voice.webm');
  const [{ data }] = main.payloads('voice:save') as [{ data: Uint8Array }];
  // The copy's buffer holds just these bytes, and decoding may detach it without harm to the
  // payload.
  const { duration } = await context.decodeAudioData(data.slice().buffer);
  expect(duration).toBeGreaterThan(0.3);
  await context.close();
});
