import type { Clip } from '../../../src/core/model/clip';
import { createClip, defaultClipSpeed } from '../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import type { EditContext } from './edit';
import { addItemToBin } from './items';

export interface TestClip extends Partial<Omit<Clip, 'speed'>> {
  /** Exclusive; instead of a duration. */
  end?: number;
  rate?: number;
  reverse?: boolean;
}

/** A clip [start, end) at normal speed, unless told otherwise. */
export const testClip = (start: number, end: number, { rate = 1, reverse = false, ...fields }: TestClip = {}): Clip =>
  createClip({ start, duration: end - start, speed: { ...defaultClipSpeed(), rate, reverse }, ...fields });

/** A project at 25 frames a second whose active sequence has these clips on its tracks: "V1", "A2" and so on. */
export function testTimeline(tracks: Record<string, Clip[]>): EditContext & { project: Project } {
  const project = createProject('Test');
  const count = (kind: string) =>
    Math.max(1, ...Object.keys(tracks).map((name) => (name[0] === kind ? Number(name.slice(1)) : 0)));
  const sequence = createSequence('Film', defaultSequenceSettings(), count('V'), count('A'));
  for (const track of [...sequence.videoTracks, ...sequence.audioTracks]) track.clips = tracks[track.name] ?? [];
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  return { project, sequence };
}

export function addTestItem(context: EditContext, fields: Partial<ProjectItem> & { id: string }): ProjectItem {
  const item: ProjectItem = { kind: 'media', name: fields.id, parentId: null, createdAt: 0, ...fields };
  addItemToBin(context, item);
  return item;
}

/** The clips of a track as "start-end@inPoint". */
export const layout = ({ sequence }: EditContext, name: string): string[] =>
  [...sequence.videoTracks, ...sequence.audioTracks].find((track) => track.name === name)!
    .clips.map((clip) => `${clip.start}-${clip.start + clip.duration}@${clip.inPoint}`);
