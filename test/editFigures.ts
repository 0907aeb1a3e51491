import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { toText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf, voiceTrack } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { editorSwitches } from './editorSwitches';
import { openToDrawn } from './openToDrawn';
import { pressToDrawn } from './pressToDrawn';
import { startProgram } from './program';

const CLIPS = 2000;
/** Frames of each clip: together they last an hour. */
const LENGTH = 54;

/** An hour of pictures with their sounds, all from one file. */
function hourOfClips(file: string): Project {
  const project = newProject('An hour', '16:9');
  const item = testItem(project, 'take', { length: 2 * LENGTH, width: 320 });
  Object.assign(item.media!, { path: file });
  for (let i = 0; i < CLIPS; i++) {
    const fields = {
      itemId: item.id, name: `Take ${i + 1}`, start: i * LENGTH, duration: LENGTH, inPoint: i % LENGTH, sourceDuration: 2 * LENGTH, linkId: `take ${i}`,
    };
    mainTrack(seqOf(project)).clips.push(createClip({ ...fields, kind: 'video' }));
    voiceTrack(seqOf(project)).clips.push(createClip({ ...fields, kind: 'audio' }));
  }
  return project;
}

/**
 * How long the whole program takes to open a film with 2,000 clips, to cut one of them, to change editors, and to show
 * menus and workspaces there.
 */
export async function editFigures(): Promise<DocumentFigure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.mp4');
    const film = path.join(program.folder, 'An hour.movrivid');
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=4', '-f', 'lavfi', '-i', 'sine=d=4', '-pix_fmt', 'yuv420p', take,
    ]);
    writeFileSync(film, toText(hourOfClips(take), '1.0.0'));
    const opened = await openToDrawn(program, film, '[data-clip]');
    const { page } = program;
    const split = await pressToDrawn(page, 's', 'Shift+ArrowRight');
    const { toAdvanced, toSimple } = await editorSwitches(page);
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    // After a click the editor would take the keys, before the menu and the clock.
    await page.keyboard.press('Tab');
    await page.getByRole('menuitem', { name: 'File' }).focus();
    const menu = await pressToDrawn(page, 'ArrowDown', 'Escape');
    await page.keyboard.press('Escape');
    const workspace = await pressToDrawn(page, 'Alt+Shift+5', 'Alt+Shift+6');
    return [
      { name: 'open an hour of 2,000 clips from the file manager', ms: opened, limit: 2000 },
      { name: 'split a clip of 2,000, from press to drawn', ms: split, limit: 25 },
      { name: 'take an hour of 2,000 clips to the advanced editor', ms: toAdvanced, limit: 1000 },
      { name: 'and back to the simple one', ms: toSimple, limit: 1000 },
      { name: 'open a menu there, from press to drawn', ms: menu, limit: 50 },
      { name: 'change to another workspace, from press to drawn', ms: workspace, limit: 200 },
    ];
  } finally {
    await program.close();
  }
}
