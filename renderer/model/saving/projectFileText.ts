import type { Project } from '../../../src/core/model/project';
import type { ProjectFileEnvelope } from '../../../src/core/project/file';
import { projectFileRecord } from '../../../src/core/project/file';
import { jsonPieces } from './jsonPieces';
import type { ProjectFileRequest } from './projectFile.worker';

/** How long the page may stand still at a time. Milliseconds. */
const SLICE = 6;

/** The text of a project file, built in short slices and indented by a worker: the window goes on meanwhile. */
export function projectFileText(project: Project, appVersion: string, workspace?: ProjectFileEnvelope['workspace']): Promise<string> {
  return textFromWorker(projectFileRecord(project, appVersion, workspace), {});
}

/** The text of a recovery journal's entry: the project's name, the file it belongs to, and its own file's text. */
export function journalEntryText(project: Project, path: string | null, appVersion: string): Promise<string> {
  return textFromWorker(projectFileRecord(project, appVersion), { journal: { name: project.name, path } });
}

async function textFromWorker(file: ProjectFileEnvelope, wanted: ProjectFileRequest): Promise<string> {
  const worker = new Worker(new URL('./projectFile.worker.ts', import.meta.url), { type: 'module' });
  const ask = (request: ProjectFileRequest) => new Promise<string>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(`The project's text could not be made: ${message}`));
    worker.postMessage(request);
  });
  try {
    let slice = '';
    let end = performance.now() + SLICE;
    for (const piece of jsonPieces(file)) {
      slice += piece;
      if (performance.now() < end) continue;
      await ask(slice);
      slice = '';
      end = performance.now() + SLICE;
    }
    await ask(slice);
    return await ask(wanted);
  } finally {
    worker.terminate();
  }
}
