import { stripExtension } from '../../../src/core/export/mediaExtensions';
import type { Clip } from '../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { PROJECT_EXTENSION } from '../../../src/core/project/endings';
import { safeFileName } from '../../../src/core/project/safeFileName';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import type { SourceFrames } from '../time/fileCut';
import { fileCut, sourceFrames } from '../time/fileCut';
import { fileSpeed } from '../time/itemTime';
import { shiftSource } from '../time/shiftSource';
import { containsSequence } from '../timeline/items';
import { allClips } from '../timeline/lookup';
import { neededItemIds } from './usedItems';

export interface ProjectManagerOptions {
  mode: 'collect-files-and-copy' | 'consolidate-and-transcode';
  /** The new project's folder. */
  destination: string;
  excludeUnusedClips: boolean;
  /** Extend transcoded ranges on both sides by `handleFrames`, counted in the sequence that uses them. */
  includeHandles: boolean;
  handleFrames: number;
  includeAudioConformFiles: boolean;
  includePreviewFiles: boolean;
  renameMediaToMatchClipNames: boolean;
  convertImageSequencesToClips: boolean;
  /** Whose clips count as use: sequence ids. */
  sequences: 'all' | string[];
  transcodePreset?: string;
}

/** One source file to copy or transcode, whichever and however many items show it. */
export interface ProjectManagerJob {
  /** The first of the items that show the file. */
  itemId: string;
  sourcePath: string;
  destinationPath: string;
  transcode: boolean;
  preset?: string;
  /** The part to transcode; absent: all of it. */
  trimStartSeconds?: number;
  trimDurationSeconds?: number;
}

export interface ProjectManagerPlan {
  jobs: ProjectManagerJob[];
  totalSourceBytes: number;
  projectFileName: string;
  excludedItemIds: string[];
}

export function defaultProjectManagerOptions(destination = '.'): ProjectManagerOptions {
  return {
    mode: 'collect-files-and-copy',
    destination,
    excludeUnusedClips: true,
    includeHandles: true,
    handleFrames: 25,
    includeAudioConformFiles: false,
    includePreviewFiles: false,
    renameMediaToMatchClipNames: false,
    convertImageSequencesToClips: false,
    sequences: 'all',
  };
}

/** Which media files go into the new project's folder, under which names, and which part of each. */
export function planProjectManager(project: Project, options: ProjectManagerOptions): ProjectManagerPlan {
  const sequences = options.sequences === 'all'
    ? Object.values(project.sequences)
    : options.sequences.flatMap((id) => project.sequences[id] ?? []);
  const used = neededItemIds(project, sequences);
  const shown = Object.values(project.sequences)
    .filter((inner) => sequences.some((outer) => containsSequence(project, outer.id, inner.id)));
  const handles = options.includeHandles ? options.handleFrames : 0;
  const ranges = options.mode === 'consolidate-and-transcode' ? usedRanges(project, shown, handles) : new Map<string, UsedRange>();
  const nameFor = uniqueNames(options);
  const jobs = new Map<string, ProjectManagerJob>();
  const excludedItemIds: string[] = [];
  let totalSourceBytes = 0;
  for (const item of Object.values(project.items)) {
    const { media } = item;
    if (!media) continue;
    if (options.excludeUnusedClips && !used.has(item.id)) {
      excludedItemIds.push(item.id);
      continue;
    }
    if (!media.path || jobs.has(media.path)) continue;
    // A still has no length to trim, and makes no film.
    const transcode = options.mode === 'consolidate-and-transcode' && !media.still;
    jobs.set(media.path, {
      itemId: item.id,
      sourcePath: media.path,
      destinationPath: `${options.destination}/${nameFor(item, transcode)}`,
      transcode,
      ...(transcode && { preset: options.transcodePreset, ...trimOf(ranges.get(media.path), handles) }),
    });
    totalSourceBytes += media.sizeBytes;
  }
  return {
    jobs: [...jobs.values()],
    totalSourceBytes,
    projectFileName: safeFileName(project.name) + PROJECT_EXTENSION,
    excludedItemIds,
  };
}

/** Where a job's file ends up: transcoding makes a QuickTime film of it. */
export function writtenPath({ destinationPath, transcode }: ProjectManagerJob): string {
  return transcode ? `${splitExtension(destinationPath)[0]}.mov` : destinationPath;
}

/** ["a.b", ".mov"] of "a.b.mov". */
function splitExtension(name: string): [stem: string, extension: string] {
  const extension = /\.[^./\\]*$/.exec(name)?.[0] ?? '';
  return [name.slice(0, name.length - extension.length), extension];
}

/** Names files one after the other, so that no two are written to one place, on any file system. */
function uniqueNames({ renameMediaToMatchClipNames }: ProjectManagerOptions) {
  const taken = new Set<string>();
  return ({ name, media }: ProjectItem, transcode: boolean): string => {
    const [stem, extension] = splitExtension(safeFileName(media!.fileName));
    const wanted = renameMediaToMatchClipNames ? safeFileName(stripExtension(name)) : stem;
    const ending = renameMediaToMatchClipNames ? splitExtension(media!.path)[1] : extension;
    for (let number = 1; ; number++) {
      const free = number === 1 ? wanted : `${wanted} ${number}`;
      const written = `${free}${transcode ? '.mov' : ending}`.toLowerCase();
      if (taken.has(written)) continue;
      taken.add(written);
      return free + ending;
    }
  };
}

/** Seconds of a media file, handles included. The start may lie before the file's. */
interface UsedRange {
  start: number;
  end: number;
  /** The longest frame that a clip shows it for. */
  frame: number;
  /** What is shown, as long as one rate is enough to count it. */
  shown?: { item: ProjectItem; frames: SourceFrames; timebase: Rational };
}

function trimOf(range: UsedRange | undefined, handles: number): Partial<ProjectManagerJob> {
  if (!range) return {};
  const { start, end, frame, shown } = range;
  const from = Math.max(0, start);
  const cut = shown ? fileCut(shown.item, shown.frames, Math.max(0, shown.frames[0] - handles), shown.timebase).seconds : from;
  return { trimStartSeconds: cut, trimDurationSeconds: Math.max(frame, end - start) + from - cut };
}

/** What two uses of a file show together; nothing where they don't count the same frames. */
function usedTogether(one: UsedRange['shown'], other: NonNullable<UsedRange['shown']>): UsedRange['shown'] {
  const isAlike = one && fileSpeed(one.item) === fileSpeed(other.item) && framesToSeconds(1, one.timebase) === framesToSeconds(1, other.timebase);
  if (!isAlike) return undefined;
  return { ...one, frames: [Math.min(one.frames[0], other.frames[0]), Math.max(one.frames[1], other.frames[1])] };
}

/** A clip, and what it becomes again when somebody restores it, if it was rendered. */
export function withUnrendered(clip: Clip): Clip[] {
  const { renderedFrom: itemId, renderedShift = 0 } = clip;
  if (itemId === undefined) return [clip];
  const before: Clip = { ...clip, itemId, sourceDuration: undefined };
  shiftSource(before, renderedShift, 0);
  return [clip, before];
}

/** By media path: everything that clips of these sequences show, or can show again. */
function usedRanges(project: Project, sequences: Sequence[], handles: number): Map<string, UsedRange> {
  const ranges = new Map<string, UsedRange>();
  for (const sequence of sequences) {
    for (const clip of allClips(sequence).flatMap(withUnrendered)) {
      const item = clip.itemId ? project.items[clip.itemId] : undefined;
      // Merged clips count the frames of a sequence, which shows the files.
      if (!item?.media || item.sequenceId !== undefined) continue;
      const { timebase } = sequence.settings;
      const frames = sourceFrames(clip);
      const [first, last] = frames;
      const seconds = (count: number) => framesToSeconds(count, timebase) * fileSpeed(item);
      const start = seconds(first - handles);
      const end = seconds(last + handles);
      const shown = { item, frames, timebase };
      const before = ranges.get(item.media.path) ?? { start, end, frame: 0, shown };
      ranges.set(item.media.path, {
        start: Math.min(before.start, start),
        end: Math.max(before.end, end),
        frame: Math.max(before.frame, seconds(1)),
        shown: usedTogether(before.shown, shown),
      });
    }
  }
  return ranges;
}
