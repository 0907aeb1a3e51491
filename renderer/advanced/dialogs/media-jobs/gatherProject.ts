/*
 * Copies or transcodes the media of the open project into a folder, one job after another, and
 * then writes a project file that points at the results. The project is read once at the start and
 * the steps after that work from this reading. Each later step takes the collected copy and
 * returns a changed one, so their order matters: proxies first, then other files, then previews,
 * then the text. A media file that fails is told in a toast and left out, and the run goes on
 * without it.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import type { CollectedFile } from '../../../model/housekeeping/collectedProject';
import { collectedProject } from '../../../model/housekeeping/collectedProject';
import { withOtherFiles } from '../../../model/housekeeping/namedFiles';
import type { ProjectManagerJob, ProjectManagerOptions } from '../../../model/housekeeping/projectManager';
import { planProjectManager, writtenPath } from '../../../model/housekeeping/projectManager';
import { underWay } from '../../../model/saving/underWay';
import { projectFileText } from '../../../model/saving/projectFileText';
import { otherFilesOf } from '../../../render/files/projectFiles';
import { counted } from '../../core/commands/counted';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import { currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { writeWhole } from '../../interchange/shared/files';
import { currentRanges } from '../../media/export/previews/renderedRanges';
import { rangeRenderHash } from '../../media/export/previews/renderHash';
import { canPlay } from '../../../media/reading/lostCopies';
import { readMediaFile } from '../../../media/reading/readMediaFile';
import { proResOf } from './proResOf';

/** What a file was made of, or nothing when that failed, which is told. */
async function attempt<Result>(source: string, work: () => Promise<Result>): Promise<Result | undefined> {
  try {
    // The await has to stay: a bare return would hand the promise on, and its rejection would pass
    // by the catch below.
    return await work();
  } catch (error) {
    toast('error', t('Could not copy {value}', { value: baseName(source) }), hostErrorMessage(error));
    return undefined;
  }
}

const copyWords = (n: number, count: number): string => t('Copying {n} of {count}', { n, count });

async function gatherFile(project: Project, job: ProjectManagerJob): Promise<CollectedFile> {
  // The duration of 1 counts only where a start is given. A job with start 5 and no duration is
  // cut to the second from 5 to 6; one without a start isn't trimmed, whatever its duration.
  const { sourcePath, trimStartSeconds: startSeconds, trimDurationSeconds: durationSeconds = 1 } = job;
  // The job takes over the path that the host answers with, so the collected project points at
  // where the file went and not at where it was planned to go.
  if (!job.transcode) return { job: { ...job, destinationPath: await host.media.copyFile(sourcePath, job.destinationPath, { beside: true }) } };
  // Profile '0' holds for opaque pictures; media with alpha gets the profile that proResOf picks
  // for it. An item that isn't found counts as opaque.
  const settings = proResOf(project.items[job.itemId]?.media, '0');
  const trim = startSeconds === undefined ? undefined : { startSeconds, durationSeconds };
  const destinationPath = await host.media.transcode(sourcePath, writtenPath(job), settings, trim, { beside: true });
  // A transcoded file is no longer what the item's media describes, so it is read anew. A plain
  // copy answers without media.
  const { media } = await readMediaFile(destinationPath);
  return { job: { ...job, destinationPath }, media };
}

/** Copies files into a folder. Answers where each is now that could be copied. */
async function copyInto(folder: string, files: readonly string[]): Promise<Map<string, string>> {
  // Keyed by the path of the source. A file that failed has no entry, so callers have to reckon
  // with a missing key.
  const copies = new Map<string, string>();
  for (const file of counted(files, copyWords)) {
    const copy = await attempt(file, () => host.media.copyFile(file, `${folder}/${baseName(file)}`, { beside: true }));
    if (copy !== undefined) copies.set(file, copy);
  }
  return copies;
}

/** The copy of a project, which knows of films that played from proxies whether they play without: those stay behind. */
async function withoutProxies(project: Project, copy: Project): Promise<Project> {
  const items = await Promise.all(Object.values(copy.items).map(async (item) => {
    // True for an item that had a proxy in the project and has none in the copy. With
    // '/proxies/take.mp4' before and nothing now, playing is tried again; other items go through
    // as they are.
    const isLeft = item.media && !item.proxyPath && project.items[item.id]?.proxyPath !== undefined;
    return [item.id, isLeft ? { ...item, media: { ...item.media!, decodable: await canPlay(item.media!) } } : item] as const;
  }));
  return { ...copy, items: Object.fromEntries(items) };
}

/** The copy of a project with copies of the previews that show it as it is. */
async function withPreviews(project: Project, copy: Project, folder: string): Promise<Project> {
  // One flat list lets the progress count run over the previews of all sequences together; the id
  // keeps track of which sequence a range came from.
  const ranges = Object.values(project.sequences).flatMap((sequence) => currentRanges(project, sequence).map((range) => ({ ...range, id: sequence.id })));
  const files = await copyInto(folder, ranges.map(({ file }) => file));
  const sequences = Object.values(copy.sequences).map((sequence) => {
    // Ranges whose file couldn't be copied are dropped, so the copy never points back at a preview
    // outside its folder.
    const own = ranges.filter(({ id, file }) => id === sequence.id && files.get(file));
    // The hash is worked out from the copy and not taken over from the project, so it has to be
    // made after the other changes to the copy.
    const renderedRanges = own.map(({ start, end, file }) => ({ start, end, file: files.get(file)!, hash: rangeRenderHash(copy, sequence, start, end) }));
    return [sequence.id, { ...sequence, renderedRanges }];
  });
  return { ...copy, sequences: Object.fromEntries(sequences) as Project['sequences'] };
}

/** Copies what the open project is made of into a folder, with a project file that shows the same by these files alone. */
export const gatherProject = (options: ProjectManagerOptions): Promise<void> => workOn('project-manager', () => underWay('copy', async () => {
  const { destination: folder } = options;
  const project = currentProject();
  const { jobs, excludedItemIds, projectFileName } = planProjectManager(project, options);
  const files: CollectedFile[] = [];
  for (const job of counted(jobs, copyWords)) {
    const file = await attempt(job.sourcePath, () => gatherFile(project, job));
    if (file) files.push(file);
  }
  let copy = await withoutProxies(project, collectedProject(project, files, excludedItemIds));
  // The path is cleared because the copy isn't the file that the open project was saved to. Other
  // files are asked of the copy, as it stands after collecting.
  copy = withOtherFiles({ ...copy, path: null }, await copyInto(`${folder}/Effects`, otherFilesOf(copy)));
  // Previews come last because their hashes describe the copy as it is now; a later change to it
  // could make them outdated.
  if (options.includePreviewFiles) copy = await withPreviews(project, copy, `${folder}/Previews`);
  try {
    const text = await projectFileText(copy, getState().info?.version ?? '1.0.0');
    await host.media.makeDirectory(folder);
    await writeWhole(`${folder}/${projectFileName}`, (file) => file.write(0, new TextEncoder().encode(text)), false);
  } catch (error) {
    toast('error', t('The project file could not be written.'), hostErrorMessage(error));
    // Without a project file the run doesn't count as finished, so the closing message is left
    // out.
    return;
  }
  // Only the planned jobs count here. With 2 of 3 done the message is an error that says 2/3; an
  // effect file or preview that failed has had its own toast and doesn't change this.
  const isWhole = files.length === jobs.length;
  toast(isWhole ? 'success' : 'error', t('Project Manager finished: {done}/{count} file(s).', { done: files.length, count: jobs.length }));
}));
