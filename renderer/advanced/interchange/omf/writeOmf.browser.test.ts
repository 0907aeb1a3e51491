/*
 * Exports a film with writeOmf in a real browser and listens to what arrives in the sink. The WAV
 * files are found in the blob by their headers, and the pitch of each is measured by counting
 * where its wave rises through zero.
 */
import { expect, test } from 'vitest';
import { SoundMixer } from '../../../audio/soundMixer';
import { soundReader } from '../../../media/reading/soundService';
import { addressOf, filmOf, MemorySink, testCache } from '../../../media/testing/files';
import { writeOmf } from './writeOmf';

/** The 16-bit samples of each WAV file that lies in another file. */
async function soundsIn(file: Blob): Promise<Int16Array[]> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const view = new DataView(bytes.buffer);
  const sounds: Int16Array[] = [];
  for (let at = bytes.indexOf(0x52); at >= 0; at = bytes.indexOf(0x52, at + 1)) {
    // Both marks are read high byte first: RIFF at the start and data at 36, which leaves 44 bytes
    // of header before the samples.
    const isFile = at + 44 < bytes.length && view.getUint32(at) === 0x52494646 && view.getUint32(at + 36) === 0x64617461;
    const length = isFile ? view.getUint32(at + 40, true) : 0;
    // The slice copies, since an Int16Array can't start at an odd place of a buffer.
    if (length > 0 && at + 44 + length < bytes.length) sounds.push(new Int16Array(bytes.slice(at + 44, at + 44 + length).buffer));
  }
  // Each has its header before it once more.
  return sounds.filter((_, i) => i % 2 === 1);
}

/**
 * The first sample has none before it; comparing with undefined is false, so it doesn't count.
 */
const risesIn = (samples: Int16Array): number => samples.filter((sample, i) => sample >= 0 && samples[i - 1]! < 0).length;

test('a film’s sound is decoded and mixed beside the page, each channel by itself', async () => {
  const { project, sequence } = await filmOf(testCache(), { name: 'numbered.mp4', duration: 50 });
  const mixer = new SoundMixer(soundReader(addressOf));
  const sink = new MemorySink();
  const shares: number[] = [];
  const result = await writeOmf(project, sequence, { company: 'Movri', mixer, sink, onProgress: (share) => shares.push(share) });
  mixer.dispose();
  expect([sink.blob.size, shares.at(-1)]).toEqual([result.size, 1]);
  const seconds = project.items[sequence.audioTracks.flatMap(({ clips }) => clips)[0]!.itemId!]!.media!.durationSeconds;
  const sounds = await soundsIn(sink.blob);
  // Rises per second in tens: 440 Hz gives 44 and 880 Hz gives 88, in the order of the channels.
  expect(sounds.map((samples) => Math.round(risesIn(samples) / seconds / 10))).toEqual([44, 88]);
});
