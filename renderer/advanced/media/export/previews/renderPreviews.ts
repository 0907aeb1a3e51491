import { t } from '../../../../../packages/app-core/i18n/translator';
import { applyFormat, formatById } from '../../../../../src/core/export/exportFormats';
import { PREVIEW } from '../../../../../src/core/export/exportJob';
import type { ExportSettings } from '../../../../../src/core/export/exportSettings';
import { defaultExportSettings } from '../../../../../src/core/export/exportSettings';
import type { Project } from '../../../../../src/core/model/project';
import type { RenderedRange, Sequence } from '../../../../../src/core/model/sequence';
import { baseName, folderOf } from '../../../../bridge/files';
import { hostErrorMessage } from '../../../../bridge/host';
import { withOtherFiles } from '../../../../model/housekeeping/namedFiles';
import { withClipsBetween, withOnlyShown } from '../../../../model/housekeeping/usedItems';
import { formerPlaces } from '../../../../model/saving/filesBeside';
import { sequenceDuration } from '../../../../model/timeline/lookup';
import { onLutFileChange } from '../../../../render/files/lutFiles';
import { otherFilesOf } from '../../../../render/files/projectFiles';
import { host } from '../../../core/host/hostAdapter';
import { activeSequence, currentProject, onNextProject, projectCheckpoint, touchProject } from '../../../core/store/edits';
import { setStatus, toast } from '../../../core/store/notices';
import { getState } from '../../../core/store/store';
import { projectFrames } from '../../files';
import { queueExport } from '../queueExport';
import { currentRanges, isCurrent, unrenderedGaps } from './renderedRanges';
import { rangeRenderHash } from './renderHash';
import { showsThrough } from './showsThrough';

/** Where the files of previews lie, and nothing else. */
const previewFolder = (info = getState().info): string => `${info?.paths.scratch ?? '.'}/Previews`;

/** Names of files tell the sequence, the range and how that looked, so that they are found again. No name comes twice: its pictures may be known. */
const nameOf = (sequenceId: string): string => sequenceId.replace(/\W/g, '_');
const FILE_NAME = /^(\w+)-(\d+)-(\d+)-([\da-f]{8})(?:-\w+)?\.\w+$/;

interface PreviewFile extends Required<RenderedRange> {
  /** The sequence, as {@link nameOf} writes it. */
  owner: string;
}

/** The files of all previews, the latest first; none where the folder can't be read, as before the first. */
async function previewFiles(): Promise<PreviewFile[]> {
  try {
    const folder = previewFolder(getState().info ?? await host.info());
    const files = await host.media.listDirectory(folder);
    return files.sort((a, b) => b.modifiedAt - a.modifiedAt).flatMap(({ name }) => {
      const [, owner, start, end, hash] = FILE_NAME.exec(name) ?? [];
      return owner && hash ? { owner, start: Number(start), end: Number(end), hash, file: `${folder}/${name}` } : [];
    });
  } catch {
    return [];
  }
}

interface PreviewEncoding {
  /** Id of an export format. */
  format: string;
  extension: string;
  /** How pixels are stored, where the usual way of the format loses what is transparent. */
  pixelFormat?: string;
}

/** For ranges in which the background of monitors shows through. */
const SEE_THROUGH: Readonly<Record<string, PreviewEncoding>> = {
  h264: { format: 'webm', extension: 'webm', pixelFormat: 'yuva420p' },
  prores: { format: 'prores', extension: 'mov', pixelFormat: 'yuva444p10le' },
  dnxhr: { format: 'prores', extension: 'mov', pixelFormat: 'yuva444p10le' },
};

export function previewEncoding({ settings: { previewFileFormat, previewCodec } }: Sequence): PreviewEncoding {
  const wanted = `${previewFileFormat} ${previewCodec}`.toLowerCase();
  if (wanted.includes('prores')) return { format: 'prores', extension: 'mov' };
  return wanted.includes('dnx') ? { format: 'dnxhr', extension: 'mxf' } : { format: 'h264', extension: 'mp4' };
}

/** In the order of their profiles' numbers. */
const PRORES = ['ProRes 422 Proxy', 'ProRes 422 LT', 'ProRes 422', 'ProRes 422 HQ', 'ProRes 4444'];

/** The quality that a codec's name tells. Absent: the encoder's usual one. */
function profileOf(format: string, codec: string): string | undefined {
  const wanted = format === 'prores' ? String(PRORES.indexOf(codec)) : codec.toLowerCase().replace(' ', '_');
  return formatById(format).profiles?.find(({ value }) => value === wanted)?.value;
}

/** Only monitors show the file, and they take its pixels as they are: it has neither fields nor oblong pixels. */
function settingsOf({ settings }: Sequence, { format, pixelFormat }: PreviewEncoding, outputPath: string): ExportSettings {
  const { previewCodec, previewWidth, previewHeight, frameWidth, frameHeight, timebase, audioSampleRate } = settings;
  return {
    ...applyFormat(defaultExportSettings(), format), ...pixelFormat && { pixelFormat }, profile: profileOf(format, previewCodec), outputPath,
    width: previewWidth ?? frameWidth, height: previewHeight ?? frameHeight,
    frameRate: timebase, audioSampleRate, sourceRange: 'custom', scaleMode: 'stretch-to-fill',
    exportAudio: getState().prefs.general.renderAudioWhenRenderingVideo,
  };
}

/** The project may be another one by now: its sequences have other ids. */
function keepRange(sequenceId: string, range: RenderedRange): void {
  touchProject(({ sequences }) => {
    const sequence = sequences[sequenceId];
    if (!sequence) return;
    const others = sequence.renderedRanges.filter(({ start, end }) => end <= range.start || start >= range.end);
    sequence.renderedRanges = [...others, range].sort((a, b) => a.start - b.start);
  });
}

/** Copies of a sequence show the same files. */
const shownFiles = (): string[] => Object.values(currentProject().sequences).flatMap(({ renderedRanges }) => renderedRanges.map(({ file }) => file));

/** Deletes the files of a sequence that showed a range as it looked before. Answers whether all of them are gone. */
async function deleteOutdated(sequenceId: string, from: number, to: number): Promise<boolean> {
  // Closed meanwhile, its project takes up the files at its next opening.
  if (!currentProject().sequences[sequenceId]) return true;
  const shown = shownFiles();
  const outdated = (await previewFiles())
    .filter(({ owner, start, end, file }) => owner === nameOf(sequenceId) && end > from && start < to && !shown.includes(file));
  const gone = await Promise.all(outdated.map(({ file }) => host.media.deleteFile(file)));
  return gone.every(Boolean);
}

/** Renders a range of a sequence to a file that monitors show in its place. False when that failed, which is told. */
export async function renderPreviews(sequenceId: string, from: number, to: number): Promise<boolean> {
  const project = currentProject();
  const sequence = project.sequences[sequenceId];
  if (!sequence || to <= from) return false;
  const hash = rangeRenderHash(project, sequence, from, to);
  setStatus(t('Rendering previews {start}–{end}…', { start: from, end: to }), true);
  const usual = previewEncoding(sequence);
  // Whatever keeps it from being looked at ends the export too, which says why.
  const encoding = await showsThrough({ project, sequence }, from, to).catch(() => false) ? SEE_THROUGH[usual.format]! : usual;
  const file = `${previewFolder()}/${nameOf(sequenceId)}-${from}-${to}-${hash}-${Date.now().toString(36)}.${encoding.extension}`;
  const settings = { ...settingsOf(sequence, encoding, file), customStartFrame: from, customEndFrame: to };
  try {
    const { ended } = await queueExport({ id: `${PREVIEW}${Date.now().toString(36)}`, project, sequence, start: from, end: to, settings });
    const { status, error } = await ended;
    if (status !== 'done') throw new Error(error ?? t('The export was cancelled.'));
  } catch (error) {
    setStatus(t('Preview render failed'));
    toast('error', t('Preview render failed.'), hostErrorMessage(error));
    return false;
  }
  setStatus(t('Previews rendered'));
  // Its file may have been missed before.
  projectFrames.forgiveBroken();
  keepRange(sequenceId, { start: from, end: to, file, hash });
  await deleteOutdated(sequenceId, from, to);
  return true;
}

/** The files whose pictures are seen in a range, or that change them, as colour tables do. */
function filesIn(project: Project, sequence: Sequence, { start, end }: RenderedRange): string[] {
  const shown = withOnlyShown(project, { ...withClipsBetween(project, sequence, start, end), audioTracks: [] });
  return [...Object.values(shown.items).flatMap(({ media }) => media?.path ?? []), ...otherFilesOf(shown)];
}

/** Lets go of the ranges of a sequence whose files are gone, or older than what they show: that was written anew. */
async function forgetOutdated(sequenceId: string): Promise<void> {
  const project = currentProject();
  const sequence = project.sequences[sequenceId];
  const ranges = sequence?.renderedRanges.filter(({ file }) => file !== '') ?? [];
  if (!sequence || ranges.length === 0) return;
  const shown = ranges.map((range) => filesIn(project, sequence, range));
  const folders = new Set([...ranges.map(({ file }) => file), ...shown.flat()].map(folderOf));
  const lists = await Promise.all(Array.from(folders, (folder) => host.media.listDirectory(folder).catch(() => [])));
  // Cameras whose clocks are ahead tell nothing.
  const written = new Map(lists.flat().filter(({ modifiedAt }) => modifiedAt <= Date.now()).map(({ path, modifiedAt }) => [path, modifiedAt]));
  const present = await Promise.all(ranges.map(({ file }) => host.media.exists(file)));
  const outdated = ranges.filter(({ file }, i) => !present[i] || shown[i]!.some((path) => written.get(path)! > written.get(file)!));
  if (outdated.length > 0) forget(sequenceId, outdated);
}

/** Lets go of all rendered ranges whose files are gone or outdated: for whoever learns that files may have been written anew. */
export async function forgetAllOutdated(): Promise<void> {
  for (const id of Object.keys(currentProject().sequences)) await forgetOutdated(id);
}

/** Renders what has to be of a range, by default from the in point to the out point. Answers how many frames were. */
export async function renderPreviewsInRange(sequenceId: string, from?: number, to?: number): Promise<number> {
  await forgetOutdated(sequenceId);
  const project = currentProject();
  const sequence = project.sequences[sequenceId];
  if (!sequence) return 0;
  let frames = 0;
  const gaps = unrenderedGaps(project, sequence, from ?? sequence.inPoint ?? 0, to ?? sequence.outPoint ?? sequenceDuration(sequence));
  for (const [start, end] of gaps) if (await renderPreviews(sequenceId, start, end)) frames += end - start;
  return frames;
}

const isSame = (one: RenderedRange, other: RenderedRange): boolean =>
  one.start === other.start && one.end === other.end && one.file === other.file && one.hash === other.hash;

function forget(sequenceId: string, ranges: readonly RenderedRange[]): void {
  touchProject(({ sequences }) => {
    const sequence = sequences[sequenceId];
    if (sequence) sequence.renderedRanges = sequence.renderedRanges.filter((range) => !ranges.some((gone) => isSame(range, gone)));
  });
}

/** How often the person had files deleted. Whoever looked for them before has an old list. */
let deletions = 0;

/**
 * Deletes the files of a sequence's rendered ranges, also of those that look different by now: all, or those that reach into
 * [from, to]. Others than previews stay. Answers whether it could: the ranges whose files are in use are kept.
 */
export async function deleteRenderFiles(sequenceId: string, [from, to]: readonly [number, number] = [-Infinity, Infinity]): Promise<boolean> {
  deletions++;
  const ranges = currentProject().sequences[sequenceId]?.renderedRanges.filter(({ start, end }) => end > from && start < to) ?? [];
  const gone: RenderedRange[] = [];
  for (const range of ranges) {
    // Its name comes from the project's file, which anybody may have written.
    const isPreview = range.file === `${previewFolder()}/${baseName(range.file)}`;
    const isShared = shownFiles().filter((file) => file === range.file).length > 1;
    if (!isPreview || isShared || await host.media.deleteFile(range.file)) gone.push(range);
  }
  forget(sequenceId, gone);
  return await deleteOutdated(sequenceId, from, to) && gone.length === ranges.length;
}

/** Lets go of the ranges that look different by now. Their files stay until the range is rendered again, or long unused. */
export function prunePreviews(): void {
  const sequence = activeSequence();
  const outdated = sequence?.renderedRanges.filter((range) => !isCurrent(currentProject(), sequence, range)) ?? [];
  if (outdated.length > 0) forget(sequence!.id, outdated);
}

/** Keeps ranges that look as they did when they were rendered, though what tells that has changed. */
function keepRanges(looksSame: (sequence: Sequence, range: RenderedRange) => boolean): void {
  const project = currentProject();
  const kept = Object.values(project.sequences).flatMap((sequence) => sequence.renderedRanges.flatMap((range, at) => (
    looksSame(sequence, range) ? [{ id: sequence.id, at, hash: rangeRenderHash(project, sequence, range.start, range.end) }] : []
  )));
  if (kept.length === 0) return;
  touchProject(({ sequences }) => { for (const { id, at, hash } of kept) sequences[id]!.renderedRanges[at]!.hash = hash; });
  // It belongs to the step that made the change: undone, that gives back what told it before.
  getState().history.finish(getState().project);
}

/** For a project whose files lie elsewhere by now. `former`: where they were. */
export function keepMovedPreviews(former: ReadonlyMap<string, string>): void {
  if (former.size === 0) return;
  const before = withOtherFiles(currentProject(), former);
  keepRanges(({ id }, { start, end, hash }) => hash === rangeRenderHash(before, before.sequences[id]!, start, end));
}

/** For sequences that were copied since `before`: the copies show the files of the first ones. */
export function keepCopiedPreviews(before: Project): void {
  // An older copy may still look as a file shows it, while the one that was copied now has changed since.
  const lookOf = ({ file, hash }: RenderedRange) => `${hash} ${file}`;
  const shown = new Set(Object.values(before.sequences).flatMap((sequence) => currentRanges(before, sequence).map(lookOf)));
  keepRanges(({ id }, range) => !(id in before.sequences) && shown.has(lookOf(range)));
}

/** Takes up what was rendered of the open project after it was last saved: rendering leaves a project as saved as it was. */
async function recallPreviews(): Promise<void> {
  const opening = projectCheckpoint().session;
  const before = deletions;
  await forgetAllOutdated();
  const files = await previewFiles();
  if (projectCheckpoint().session !== opening || deletions !== before) return;
  const former = formerPlaces();
  const beforeMoving = former.size > 0 ? withOtherFiles(currentProject(), former) : undefined;
  for (const { owner, start, end, hash: then, file } of files) {
    const project = currentProject();
    const sequence = Object.values(project.sequences).find(({ id }) => nameOf(id) === owner);
    if (!sequence) continue;
    const hash = rangeRenderHash(project, sequence, start, end);
    if (then !== hash && (!beforeMoving || then !== rangeRenderHash(beforeMoving, beforeMoving.sequences[sequence.id]!, start, end))) continue;
    const isCovered = currentRanges(project, sequence).some((range) => range.end > start && range.start < end);
    if (!isCovered) keepRange(sequence.id, { start, end, file, hash });
  }
  await forgetAllOutdated();
}

onLutFileChange(() => void forgetAllOutdated());
onNextProject(() => {
  keepMovedPreviews(formerPlaces());
  prunePreviews();
  void recallPreviews();
});
