type Fields = Record<string, unknown>;

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const isRecords = (value: unknown): value is Fields[] => Array.isArray(value) && value.every(isRecord);

/** Older files lack some lists: opening fills them in. */
const isRecordsOrNone = (value: unknown) => value == null || isRecords(value);

const isPositive = (value: unknown) => Number.isFinite(value) && (value as number) > 0;
const isRatio = (value: unknown) => isRecord(value) && isPositive(value.num) && isPositive(value.den);

function expect(sound: boolean, what: string): asserts sound {
  if (!sound) throw new Error(`This project file is damaged: ${what}. Open an earlier version of it, or a backup.`);
}

/**
 * Refuses a stored project that could be opened only in part: every list that the editors walk through is there, and
 * every clip has its place in time. All else may be missing, or unknown to us.
 */
export function refuseDamaged(project: unknown): void {
  expect(isRecord(project) && isRecord(project.sequences), 'its sequences are missing');
  expect(isRecord(project.items) && Object.values(project.items).every(isItem), 'its list of media is missing');
  const rootBin = project.items[String(project.rootBinId)];
  expect(isRecord(rootBin) && Array.isArray(rootBin.children), 'its list of media has no beginning');
  for (const [id, sequence] of Object.entries(project.sequences)) refuseDamagedSequence(sequence, id);
}

const isItem = (item: unknown) =>
  isRecord(item) && (item.media == null || (isRecord(item.media) && Array.isArray(item.media.audio)));

function refuseDamagedSequence(sequence: unknown, id: string): void {
  expect(isRecord(sequence) && sequence.id === id, 'a sequence is unreadable');
  const name = `the sequence "${String(sequence.name)}"`;
  const { settings, videoTracks, audioTracks, master, submixes, markers, captionTracks } = sequence;
  expect(isRecord(settings) && isRatio(settings.timebase) && isRatio(settings.pixelAspect)
    && isPositive(settings.frameWidth) && isPositive(settings.frameHeight), `${name} has no frame rate or no frame size`);
  expect(Array.isArray(videoTracks) && Array.isArray(audioTracks), `${name} has lost its tracks`);
  for (const track of [...videoTracks, ...audioTracks] as unknown[]) {
    expect(isRecord(track) && Array.isArray(track.clips), `${name} has a track without clips`);
    expect(track.clips.every(hasPlaceInTime), `${name} has a clip without its place in time`);
    expect(track.clips.every(hasReadableEffects), `${name} has a clip with unreadable effects`);
    expect(isRecordsOrNone(track.transitions), `${name} has unreadable transitions`);
  }
  expect(isRecord(master) && Array.isArray(master.inserts) && isRecordsOrNone(submixes), `${name} has lost its sound mix`);
  expect(isRecordsOrNone(markers), `${name} has unreadable markers`);
  expect(captionTracks == null || (isRecords(captionTracks) && captionTracks.every((track) => isRecords(track.cues))),
    `${name} has unreadable captions`);
}

const hasPlaceInTime = (clip: unknown) =>
  isRecord(clip) && typeof clip.id === 'string' && [clip.start, clip.duration, clip.inPoint].every(Number.isFinite);

const hasReadableEffects = ({ effects }: Fields) =>
  effects == null || (isRecords(effects) && effects.every((effect) => isRecord(effect.params)));
