/*
 * Measures how fast long lists scroll, sort and search. nestedBins builds a project of 5,000
 * items, and browseFigures writes it beside a folder of 50,000 empty files for the Media Browser.
 * Both lists are then worked on in one running program: scrollToDrawn times the frames of
 * scrolling, pressToDrawn the answer to a key. The files are written before the film is opened, so
 * that work does not fall into a measurement.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { toText } from '../renderer/model/saving/projectText';
import { addItemToBin } from '../renderer/model/timeline/items';
import type { Project } from '../src/core/model/project';
import { createProject } from '../src/core/model/project';
import { rational } from '../src/core/time/rational';
import { pressToDrawn } from './pressToDrawn';
import { startProgram } from './program';

/**
 * 50 bins of 100 items make the 5,000 item(s) that browseFigures waits for as a fixed text, so a
 * change here has to reach that text too.
 */
const BINS = 50;
const ITEMS_IN_BIN = 100;
const FILES = 50_000;
/**
 * 40 scrolls of 900 pixels need a list at least 36,000 pixels longer than its view. At its end
 * scrollTop no longer changes, no scroll event comes, and the promise would wait for ever.
 */
const SCROLLS = 40;
/** Pixels: more than is in sight. */
const FAR = 900;
/** Milliseconds of a display frame. */
const FRAME = 16.7;

/** Bins within each other, and a search bin that finds every item of theirs. */
function nestedBins(): Project {
  const project = createProject('Many takes');
  project.movri = { mode: 'advanced', advancedEdited: true };
  const base = { parentId: null, createdAt: 0 };
  let around = project.rootBinId;
  for (let bin = 0; bin < BINS; bin++) {
    const id = `bin ${bin}`;
    addItemToBin({ project }, { ...base, id, kind: 'bin', name: `Day ${bin}`, children: [] }, around);
    for (let n = 0; n < ITEMS_IN_BIN; n++) {
      // 37 and 100 share no divisor, so the 100 names differ, while their order is mixed: 0, 37,
      // 74, 11 and so on.
      const name = `A${bin}_Take ${(n * 37) % ITEMS_IN_BIN}.mov`;
      addItemToBin({ project }, {
        ...base, id: `${bin} ${n}`, kind: 'media', name, rating: n % 6, label: 'mango', comment: 'Morning', frameRate: rational(25), durationFrames: 25 * n,
        media: { path: `/films/${name}`, fileName: name, container: 'mov', sizeBytes: 1, durationSeconds: n, audio: [] },
      }, id);
    }
    around = id;
  }
  // The names contain Take, so the search has to ignore case to find the items of the nested bins.
  addItemToBin({ project }, { ...base, id: 'search', kind: 'search-bin', name: 'Everything', searchQuery: 'take' });
  return project;
}

/** Milliseconds that a frame takes in which a list has scrolled by more than it shows: the middle one of several. */
async function scrollToDrawn(page: Page, list: Locator): Promise<number> {
  await list.evaluate((element) => { element.scrollTop = 0; });
  await page.waitForTimeout(200);
  return list.evaluate(async (element, [times, by]) => {
    const taken: number[] = [];
    const { port1, port2 } = new MessageChannel();
    for (let i = 0; i < times!; i++) {
      await new Promise<void>((drawn) => {
        let began = 0;
        // Scroll events come before the animation callbacks of the same frame, so the time runs
        // from the start of the frame's work on the list, its own scroll handlers included, to the
        // message after drawing.
        element.addEventListener('scroll', () => {
          began = performance.now();
          // A message that is sent while a frame is drawn arrives after it.
          requestAnimationFrame(() => port1.postMessage(null));
        }, { once: true, capture: true });
        port2.onmessage = () => {
          taken.push(performance.now() - began);
          drawn();
        };
        element.scrollTop += by!;
      });
    }
    // Of 40 sorted times this takes index 20, the upper of the two in the middle.
    return taken.sort((a, b) => a - b)[taken.length >> 1]!;
  }, [SCROLLS, FAR]);
}

/** How quickly thousands of items and files are scrolled, sorted and searched. */
export async function browseFigures(): Promise<DocumentFigure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const { page, folder } = program;
    const film = path.join(folder, 'Many takes.corvel');
    const files = path.join(folder, 'files');
    writeFileSync(film, toText(nestedBins(), '1.0.0'));
    mkdirSync(files);
    for (let n = 0; n < FILES; n++) writeFileSync(path.join(files, `A001_C${n}.mov`), '');
    const handedOver = program.startAgain([film]);
    await page.getByText('Everything', { exact: true }).dblclick();
    await handedOver;
    // Looked up anew at each use, so the same locator means the file list once the Media Browser
    // is open.
    const list = page.getByRole('grid');
    await page.getByText('5,000 item(s)').waitFor();
    const items = await scrollToDrawn(page, list);
    await page.getByRole('button', { name: 'Rating', exact: true }).focus();
    const sort = await pressToDrawn(page, 'Enter', 'Enter');
    await page.getByRole('searchbox', { name: 'Search' }).focus();
    const search = await pressToDrawn(page, 'm', 'Backspace');
    await page.getByRole('tab', { name: 'Media Browser' }).click();
    await page.getByRole('textbox', { name: 'Path' }).fill(files);
    await page.getByText('A001_C0.mov').waitFor();
    const scrolled = await scrollToDrawn(page, list);
    await page.getByRole('region', { name: 'Media Browser' }).getByRole('tab', { name: 'Effects' }).click();
    await page.getByRole('searchbox', { name: 'Search effects' }).focus();
    const effects = await pressToDrawn(page, 'e', 'Backspace');
    return [
      { name: `scroll through ${BINS * ITEMS_IN_BIN} items of a project, a frame`, ms: items, limit: FRAME },
      { name: 'sort them by a column, from press to drawn', ms: sort, limit: 50 },
      { name: 'search them, from a letter to drawn', ms: search, limit: 50 },
      { name: `scroll through a folder of ${FILES} files, a frame`, ms: scrolled, limit: FRAME },
      { name: 'search all effects, from a letter to drawn', ms: effects, limit: 50 },
    ];
  } finally {
    await program.close();
  }
}
