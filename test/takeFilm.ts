/*
 * Makes a film whose media is known to the project but not on disk, and reads a film back after
 * the page has saved it. takeFilm builds the project in memory without a page; savedSequence
 * presses the save keys in an open one, waits for the replaced file and parses that, so its result
 * is what was really written.
 */
import { readFileSync, statSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { fromText } from '../renderer/model/saving/projectText';
import type { Project } from '../src/core/model/project';
import { createProject } from '../src/core/model/project';
import type { Sequence } from '../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { rational } from '../src/core/time/rational';
import { until } from './program';

/** A film of the advanced editor with so many tracks of either kind, and an item "take" of 1,000 frames whose file is missing. */
export function takeFilm(name: string, tracks: number): { project: Project; sequence: Sequence } {
  const project = createProject(name);
  const sequence = createSequence('Cut', defaultSequenceSettings(), tracks, tracks);
  // The lengths must agree: 1000 frames at 25 per second are the 40 seconds given for the file,
  // its picture and its sound.
  project.items.take = {
    id: 'take', kind: 'media', name: 'Take', parentId: project.rootBinId, createdAt: 0, durationFrames: 1000, frameRate: rational(25),
    media: {
      path: '/nowhere/take.mp4', fileName: 'take.mp4', container: 'mp4', sizeBytes: 0, durationSeconds: 40, startTimecode: '00:00:00:00',
      video: { index: 0, codec: 'h264', width: 320, height: 180, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 40 },
      audio: [{ index: 1, codec: 'aac', channels: 1, sampleRate: 48_000, layout: 'mono', durationSeconds: 40 }],
    },
  };
  // The item names its bin in parentId, and the bin has to list it in turn.
  project.items[project.rootBinId]!.children!.push('take');
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  project.movri = { mode: 'advanced', advancedEdited: true };
  return { project, sequence };
}

/** The open sequence, once the film is saved. */
export async function savedSequence(page: Page, file: string): Promise<Sequence> {
  // The inode is compared, since a save without changes could leave the same text. The file must
  // already exist, or statSync throws.
  const before = statSync(file).ino;
  await page.keyboard.press('Control+s');
  // The new file takes the old one's place.
  await until(() => statSync(file).ino !== before, 'the saved film');
  const project = fromText(readFileSync(file, 'utf8'));
  return project.sequences[project.activeSequenceId!]!;
}
