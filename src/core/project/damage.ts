type Fields = Record<string, unknown>;

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const isPositive = (value: unknown) => Number.isFinite(value) && (value as number) > 0;

function expect(sound: boolean, what: string): asserts sound {
  if (!sound) throw new Error(`This project file is damaged: ${what}. Open an earlier version of it, or a backup.`);
}

/**
 * Refuses a stored project that could be opened only in part: every list that the editors walk through is there, and
 * every clip has its place in time. All else may be missing, or unknown to us.
 */
export function refuseDamaged(project: unknown): void {
  expect(isRecord(project) && isRecord(project.sequences), 'its sequences are missing');
  expect(isRecord(project.items) && Object.values(project.items).every(isRecord), 'its list of media is missing');
  const rootBin = project.items[String(project.rootBinId)];
  expect(isRecord(rootBin) && Array.isArray(rootBin.children), 'its list of media has no beginning');
  for (const sequence of Object.values(project.sequences)) refuseDamagedSequence(sequence);
}

function refuseDamagedSequence(sequence: unknown): void {
  expect(isRecord(sequence), 'a sequence is unreadable');
  const name = `the sequence "${String(sequence.name)}"`;
  const { settings, videoTracks, audioTracks } = sequence;
  expect(isRecord(settings) && isRecord(settings.timebase) && isPositive(settings.timebase.num)
    && isPositive(settings.timebase.den) && isPositive(settings.frameWidth) && isPositive(settings.frameHeight),
  `${name} has no frame rate or no frame size`);
  expect(Array.isArray(videoTracks) && Array.isArray(audioTracks), `${name} has lost its tracks`);
  for (const track of [...videoTracks, ...audioTracks] as unknown[]) {
    expect(isRecord(track) && Array.isArray(track.clips), `${name} has a track without clips`);
    expect(track.clips.every(hasPlaceInTime), `${name} has a clip without its place in time`);
  }
}

const hasPlaceInTime = (clip: unknown) =>
  isRecord(clip) && typeof clip.id === 'string' && [clip.start, clip.duration, clip.inPoint].every(Number.isFinite);
