import type { Project, ProjectModeInfo, ShapeId } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import type { SequenceSettings } from '../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { rational } from '../../../src/core/time/rational';
import { frameShape } from '../frameGraph/frameShape';
import { firstFilm } from '../housekeeping/firstFilm';
import { laneNames, seqOf } from './lanes';

/** Frames per second of a film that begins with no video, and the most that one takes from its first. One from the advanced editor may have any. */
export const FPS = 30;

/** The shapes offered, with their frame sizes in pixels. */
export const SHAPES: Readonly<Record<ShapeId, { frameWidth: number; frameHeight: number }>> = {
  '16:9': { frameWidth: 1920, frameHeight: 1080 },
  '9:16': { frameWidth: 1080, frameHeight: 1920 },
  '1:1': { frameWidth: 1080, frameHeight: 1080 },
  '4:5': { frameWidth: 1080, frameHeight: 1350 },
};

function addFilm(project: Project, shape: ShapeId): void {
  const settings = defaultSequenceSettings({ timebase: rational(FPS), ...SHAPES[shape] });
  const sequence = createSequence(project.name, settings);
  const names = laneNames();
  for (const track of [...sequence.videoTracks, ...sequence.audioTracks]) track.name = names[track.kind][track.index]!;
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
}

export function newProject(name: string, shape: ShapeId): Project {
  const project = createProject(name, '');
  addFilm(project, shape);
  project.movri = { shape, mode: 'simple' };
  return project;
}

/** A project of the advanced editor may show no sequence, or have none: the simple editor always has a film. */
export function ensureFilm(project: Project): void {
  if (project.sequences[project.activeSequenceId ?? '']) return;
  const first = firstFilm(project);
  if (first) project.activeSequenceId = first;
  else addFilm(project, '16:9');
}

export const shapeOf = (project: Project): NonNullable<ProjectModeInfo['shape']> => project.movri?.shape ?? '16:9';

/** The shape that a frame is seen in, whatever its size. */
export function shapeOfFrame(settings: SequenceSettings): ShapeId | 'custom' {
  const ids = Object.keys(SHAPES) as ShapeId[];
  return ids.find((id) => Math.abs(SHAPES[id].frameWidth / SHAPES[id].frameHeight - frameShape(settings)) < 0.01) ?? 'custom';
}

/** The shape of a film that has got another frame in the advanced editor. One that the person chose by its size stays so. */
export function nameShape(project: Project): void {
  const [shape, named] = [shapeOfFrame(seqOf(project).settings), shapeOf(project)];
  if (shape !== named && named !== 'custom') project.movri = { mode: 'simple', ...project.movri, shape };
}

/** Whether the advanced editor has had the project. The clips of its main lane then keep their places. */
export const advancedEdited = (project: Project): boolean => project.movri?.advancedEdited === true;
