import { useEffect } from 'react';
import type { FontFile } from '../../../src/core/model/fonts';
import { FONTS } from '../../../src/core/model/fonts';
import { openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { createStore } from '../../model/store/store';
import { addFonts } from '../../render/overlay/fonts';
import { useStore } from '../../ui';

const installed = createStore<{ families: readonly string[] }>({ families: FONTS });

async function readFamilies(): Promise<void> {
  const families = await invokeMain<readonly string[]>('sx:media.fonts', []).catch(() => []);
  installed.set({ families: [...new Set([...FONTS, ...families])] });
}

/** For the first list that shows them. Some systems have to look into each font's file. */
let reading: Promise<void> | undefined;

/** The families to choose from: the program's own, then the system's where those can be told. */
export function useFontFamilies(): readonly string[] {
  useEffect(() => { void (reading ??= readFamilies()); }, []);
  return useStore(installed, ({ families }) => families);
}

/** The files of fonts that the window was given. */
const given = new Set<string>();
/** Fonts at once that people install. An update of the system may bring thousands, which wait for the next start. */
const MOST = 200;

/** Gives the window what was installed since it began: by itself it would go on without. */
async function takeAdded(): Promise<void> {
  const added = await invokeMain<FontFile[]>('fonts:added').catch(() => []);
  const fonts = added.filter(({ path }) => !given.has(path));
  if (fonts.length === 0 || fonts.length > MOST) return;
  for (const { path } of fonts) given.add(path);
  await addFonts(fonts.map(async ({ path, family, ...face }) => new FontFace(family, `url("${await openMediaUrl(path)}")`, face)));
  await readFamilies();
}

/** Looks for new fonts now, and whenever somebody comes back from another program, until the answer is called. */
export function followFonts(): () => void {
  const look = () => void takeAdded();
  look();
  window.addEventListener('focus', look);
  return () => window.removeEventListener('focus', look);
}
