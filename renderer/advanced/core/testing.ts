import type { HostInfo } from '../../../src/core/host/hostInfo';
import type { Project } from '../../../src/core/model/project';
import { setHost } from '../../bridge/host';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { createHostAdapter } from './host/hostAdapter';
import { replaceProject } from './store/edits';

/** What the editor tells and asks by itself. */
const USUAL: Answers = {
  'sx:exports.expect': () => undefined,
  'sx:window.setTitle': () => null, 'sx:window.setDocumentEdited': () => null, 'sx:project.setRecents': () => null, 'project:autosave': () => true,
  'project:discardAutosave': () => true,
};

/** What a main process tells of itself and its computer. */
export const INFO: HostInfo = {
  name: 'Movri Video Editor', version: '1.2.0', platform: 'linux', arch: 'x64', shell: '1.2.0', engine: 'Chrome/142.0', runtime: '22.1.0',
  memoryBytes: 16e9, paths: { userData: '/u', documents: '/d', temp: '/t', scratch: '/u/Scratch', cache: '/c' },
  ffmpeg: { version: 'ffmpeg version 7', license: 'GPL', encoders: ['a', 'b'], hardware: { decoders: ['cuda', 'vaapi'], encoders: [] } },
  gpu: {}, launch: { mode: 'standalone' },
};

/** A film for tests of panels, dialogs and commands, over a main process that answers what is given. */
export function openForTest(project: Project, answers: Answers = {}): PretendedMain {
  const main = pretendMain({ ...USUAL, ...answers });
  setHost(createHostAdapter());
  replaceProject(project);
  return main;
}
