import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { SoundMixer } from '../../audio/soundMixer';
import type { OpenFile } from '../../bridge/exportFile';
import { openFile } from '../../bridge/exportFile';
import { openMediaUrl } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { mediaSource } from '../../media/reading/mediaSource';
import { soundReader } from '../../media/reading/soundService';
import { setItemMedia } from '../../model/editing/setItemMedia';
import { readMedia } from '../../model/media/media';
import { host } from '../core/host/hostAdapter';
import type { Commands } from '../core/registry/commands';
import { activeOf, currentProject, mutate, projectCheckpoint, touchProject } from '../core/store/edits';
import { setStatus, toast } from '../core/store/notices';
import type { AafImport } from '../interchange/aaf/readAaf';
import { readAaf } from '../interchange/aaf/readAaf';
import { aafIdentification, writeAaf } from '../interchange/aaf/writeAaf';
import { writeOmf } from '../interchange/omf/writeOmf';

const company = async (): Promise<string> => (await invokeMain<{ company: string }>('app:info')).company;

/** What an export writes, as it is now, and where the person wants it. */
interface Wanted {
  project: Project;
  sequence: Sequence;
  path: string;
}

async function askForExport(title: string, type: string, ending: string): Promise<Wanted | undefined> {
  const project = currentProject();
  const sequence = activeOf(project);
  const path = sequence && await host.dialog.save({
    title, defaultPath: `${sequence.name}.${ending}`, filters: [{ name: type, extensions: [ending] }],
  });
  return path ? { project, sequence: sequence!, path } : undefined;
}

/** Writes a file whole or not at all. Replacing an older one was agreed to. */
async function writeWhole<Result>(path: string, write: (file: OpenFile) => Promise<Result>): Promise<Result> {
  const file = await openFile(path);
  try {
    const result = await write(file);
    await file.finish(true);
    return result;
  } catch (error) {
    await file.discard();
    throw error;
  }
}

async function exportAaf(): Promise<void> {
  const wanted = await askForExport(t('Export AAF'), 'AAF', 'aaf');
  if (!wanted) return;
  const { project, sequence, path } = wanted;
  const { bytes, asMarkers } = writeAaf(project, sequence, aafIdentification(await company()));
  await writeWhole(path, (file) => file.write(0, bytes));
  const left = asMarkers.length > 0 ? t('{value} effect(s) and titles AAF cannot carry are named in markers.', { value: asMarkers.length }) : undefined;
  toast('success', t('AAF exported.'), left);
}

async function exportOmf(): Promise<void> {
  const wanted = await askForExport(t('Export OMF'), 'OMF', 'omf');
  if (!wanted) return;
  const { project, sequence, path } = wanted;
  toast('info', t('Exporting the sound as OMF…'), t('Every source file’s sound goes inside the file.'));
  const mixer = new SoundMixer(soundReader(openMediaUrl));
  try {
    const run = { company: await company(), mixer, onProgress: (share: number) => setStatus(t('Exporting OMF: {percent} %', { percent: Math.floor(share * 100) }), true) };
    const { tracks, clips, notes } = await writeWhole(path, (sink) => writeOmf(project, sequence, { ...run, sink }));
    toast('success', t('OMF exported: {tracks} tracks, {clips} clips.', { tracks, clips }), notes.join(' ') || undefined);
  } catch (error) {
    toast('error', t('Could not export the OMF file.'), hostErrorMessage(error));
  } finally {
    mixer.dispose();
    setStatus(t('Ready'));
  }
}

/** Looks into the files that an imported timeline names. Answers how many are not there. */
async function readFiles(paths: readonly string[]): Promise<number> {
  const { session } = projectCheckpoint();
  const { added } = await readMedia(createProject(), paths, mediaSource);
  if (added.length > 0 && projectCheckpoint().session === session) {
    touchProject((project) => {
      for (const { media } of added) {
        for (const item of Object.values(project.items)) if (item.media?.path === media!.path) setItemMedia(project, item.id, media!);
      }
    });
  }
  return new Set(paths).size - added.length;
}

async function importAaf(): Promise<void> {
  const [path] = await host.dialog.open({ title: t('Import AAF'), filters: [{ name: 'AAF', extensions: ['aaf'] }] });
  if (!path) return;
  const { session } = projectCheckpoint();
  const bytes = new Uint8Array(await (await fetch(await openMediaUrl(path))).arrayBuffer());
  if (projectCheckpoint().session !== session) return;
  let found: Pick<AafImport, 'missing' | 'skipped'> | undefined;
  try {
    mutate(t('Import AAF'), (project) => {
      const { sequence, ...rest } = readAaf(project, bytes);
      project.activeSequenceId = sequence.id;
      found = rest;
    });
  } catch (error) {
    toast('error', t('Could not import the timeline.'), hostErrorMessage(error));
    return;
  }
  const { missing, skipped } = found!;
  if (skipped.length > 0) toast('warning', t('Some parts of the timeline came in simplified.'), skipped.slice(0, 4).join(' · '));
  const lost = await readFiles(missing);
  if (lost > 0) toast('warning', t('Timeline imported; {value} file(s) are not on this PC.', { value: lost }));
  else toast('success', t('Timeline imported.'));
}

export default {
  'file.export.aaf': { run: exportAaf },
  'file.export.omf': { run: exportOmf },
  'file.importAaf': { run: importAaf },
} satisfies Commands;
