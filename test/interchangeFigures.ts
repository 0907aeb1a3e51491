/*
 * Measures how long the interchange writers and readers take, and how fast and with how much
 * memory sound goes into an OMF. Cuts and captions are timed by middleOf over repeated runs; the
 * OMF is written once, with made-up noise and a sink that keeps nothing. The results come back as
 * a list with limits and targets beside them, and nothing here compares the two.
 */
import { aafIdentification, writeAaf } from '../renderer/advanced/interchange/aaf/writeAaf';
import { readAaf } from '../renderer/advanced/interchange/aaf/readAaf';
import { captionFileFormats, readCaptions, writeCaptions } from '../renderer/advanced/interchange/captions/captionFormats';
import { writeOmf } from '../renderer/advanced/interchange/omf/writeOmf';
import { readOtio } from '../renderer/advanced/interchange/timelines/readOtio';
import { writeEdl } from '../renderer/advanced/interchange/timelines/writeEdl';
import { writeFcpxml } from '../renderer/advanced/interchange/timelines/writeFcpxml';
import { writeOtio } from '../renderer/advanced/interchange/timelines/writeOtio';
import { filmOf, mixerHere } from '../renderer/audio/testing/films';
import { noise } from '../renderer/audio/testing/signals';
import type { ReadSound } from '../renderer/audio/types';
import { longFilm } from '../renderer/bench/longFilm';
import type { CaptionCue } from '../src/core/model/captions';
import { createProject } from '../src/core/model/project';
import { rational } from '../src/core/time/rational';

/**
 * Odd, so that one run is in the middle: of seven sorted times, index 7 >> 1 = 3 is the fourth.
 */
const RUNS = 7;
/** Of each file that travels in the OMF. */
const SECONDS = 600;
const FILES = 4;
const RATE = 48_000;

/**
 * Carries one measured value. A limit goes with times and memory, where less is better; a target
 * goes with speed, where more is.
 */
interface InterchangeFigure {
  name: string;
  ms?: number;
  megabytesPerSecond?: number;
  megabytes?: number;
  limit?: number;
  target?: number;
}

/**
 * The median keeps a slow first run or a pause for garbage collection from moving the figure much,
 * as it would an average.
 */
function middleOf(run: () => void): number {
  const times = Array.from({ length: RUNS }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[RUNS >> 1]!;
}

function cutFigures(): InterchangeFigure[] {
  const project = longFilm();
  const sequence = project.sequences[project.activeSequenceId!]!;
  const audio = [{ index: 0, codec: '', channels: 2, sampleRate: RATE, layout: 'stereo', durationSeconds: 600 }];
  const media = { path: '/take.wav', fileName: 'take.wav', container: 'wav', sizeBytes: 1, durationSeconds: 600, audio };
  project.items.item_take = { id: 'item_take', kind: 'media', name: 'Take', parentId: project.rootBinId, createdAt: 0, media };
  const write = () => writeAaf(project, sequence, aafIdentification('Movri')).bytes;
  const file = write();
  const timeline = writeOtio(project, sequence);
  const everyTrack = { audioTracks: sequence.audioTracks.map((_track, i) => i) };
  // Each reading starts from a new project, so what earlier runs brought in doesn't pile up;
  // making that project is part of the time.
  return [
    { name: 'write a cut of 4,000 clips as AAF', ms: middleOf(write), limit: 2000 },
    { name: 'read it back', ms: middleOf(() => readAaf(createProject(), file)), limit: 3000 },
    { name: 'write it as OpenTimelineIO', ms: middleOf(() => writeOtio(project, sequence)), limit: 500 },
    { name: 'read it back', ms: middleOf(() => readOtio(createProject(), timeline)), limit: 500 },
    { name: 'write it as an edit decision list', ms: middleOf(() => writeEdl(project, sequence, everyTrack)), limit: 500 },
    { name: 'write it as Final Cut Pro XML', ms: middleOf(() => writeFcpxml(project, sequence)), limit: 500 },
  ];
}

/** Once the sound is decoded. The memory is what the whole process takes more than before. */
async function omfFigures(): Promise<InterchangeFigure[]> {
  const sound = noise(60 * RATE);
  // Serves files of 600 seconds from one minute of noise by wrapping the start. With 2,880,000
  // samples and a length of 48,000, a read at 2,880,000 starts at 2,880,000 % 2,832,000 = 48,000,
  // so the slice ends within the sound. A read must be shorter than the minute.
  const read: ReadSound = async ({ channels, startSample, length }) => channels.map(() => {
    const from = startSample % (sound.length - length);
    return sound.slice(from, from + length);
  });
  const clips = Array.from({ length: FILES }, (_, i) => ({ itemId: `file ${i}`, start: 30 * i, duration: 30, inPoint: 100 }));
  const { project, sequence } = filmOf([clips]);
  for (let i = 0; i < FILES; i++) project.items[`file ${i}`]!.media!.durationSeconds = SECONDS;
  const mixer = mixerHere(read, 1);
  const before = process.memoryUsage().rss;
  let most = before;
  // Throws the bytes away, so no disk is measured. Memory is looked at on each write; a peak
  // between two writes goes unseen.
  const sink = { write: async () => { most = Math.max(most, process.memoryUsage().rss); } };
  const start = performance.now();
  const { size } = await writeOmf(project, sequence, { company: 'Movri', mixer, sink });
  const seconds = (performance.now() - start) / 1000;
  mixer.dispose();
  return [
    { name: 'put sound into an OMF', megabytesPerSecond: size / 1e6 / seconds, target: 50 },
    { name: `memory for an OMF of ${Math.round(size / 1e6)} MB`, megabytes: (most - before) / 1e6, limit: 500 },
  ];
}

function captionFigures(): InterchangeFigure[] {
  const timebase = rational(30_000, 1001);
  // Cues begin 60 frames apart and last 50, so they don't overlap: cue 1 runs from 60 to 110, and
  // cue 2 starts at 120. Curly quotes, an ampersand, a line break and an accent make the text one
  // that some formats must escape or encode.
  const cues = Array.from({ length: 10_000 }, (_, i): CaptionCue =>
    ({ id: `cue ${i}`, start: i * 60, duration: 50, text: `Number ${i} is “short” & sweet,\nsaid the café owner.` }));
  return captionFileFormats.flatMap(({ id, label }) => {
    const text = writeCaptions(cues, id, timebase) ?? '';
    return [
      { name: `write 10,000 captions as ${label}`, ms: middleOf(() => writeCaptions(cues, id, timebase)), limit: 500 },
      { name: 'read them back', ms: middleOf(() => readCaptions(text, id, timebase)), limit: 500 },
    ];
  });
}

/** How fast cuts and captions go to other programs and come back, and what that takes. */
export const interchangeFigures = async (): Promise<InterchangeFigure[]> => [...cutFigures(), ...await omfFigures(), ...captionFigures()];
