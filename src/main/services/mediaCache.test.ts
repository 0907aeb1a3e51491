/*
 * Runs tidyMediaCache on real folders in a TestContext and looks at which files are left. Names,
 * sizes, times of last use and preferences.json are set by hand, and the preferences have to be
 * written before the call, as the tidying reads its wishes from them. One test goes through the
 * ways of managing the cache, the other through rendered previews, for which only the age counts.
 */
import { mkdirSync, readdirSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Preferences } from '../../core/project/preferences';
import { defaultPreferences } from '../../core/project/preferences';
import { tidyMediaCache } from './mediaCache';
import { TestContext } from './testContext';

let context: TestContext;
beforeEach(() => { context = new TestContext(); });
afterEach(() => context.dispose());

const DAY = 86_400;
/** By name: how many days ago it was used. */
const FILES = { '0123abcd-0.mp4': 0, '0123abcd-30.mp4': 40, '0123abcd-60.mp4': 100, 'loudest-1-0123abcd-200.peaks': 1, 'holiday.mp4': 999, 'cam-12345678-1.mov': 999 };

// Files have 700 MB each. Under a limit of 1 GB the newest fits, the second brings the sum to 1400
// MB, and so it goes with the older ones. The last two names don't end like the cache's own and
// stay, even after 999 days.
test.each<[Partial<Preferences['mediaCache']>, string[]]>([
  [{}, ['0123abcd-60.mp4']],
  [{ removeOlderThanDays: 30 }, ['0123abcd-30.mp4', '0123abcd-60.mp4']],
  [{ automaticCacheManagement: 'limit-size', maximumCacheSizeGb: 1 }, ['loudest-1-0123abcd-200.peaks', '0123abcd-30.mp4', '0123abcd-60.mp4']],
  [{ automaticCacheManagement: 'off' }, []],
])('with %o, the cache loses %o and never what somebody else put there', async (wishes, gone) => {
  const cacheLocation = context.at('somewhere');
  const folder = path.join(cacheLocation, 'Cameras');
  mkdirSync(folder, { recursive: true });
  const now = Date.now() / 1000;
  for (const [name, days] of Object.entries(FILES)) {
    writeFileSync(path.join(folder, name), '');
    // Takes no room: there is nothing in it.
    truncateSync(path.join(folder, name), 700 * 2 ** 20);
    utimesSync(path.join(folder, name), now - days * DAY, now - days * DAY);
  }
  const preferences = defaultPreferences();
  writeFileSync(context.at('data/preferences.json'), JSON.stringify({ mediaCache: { ...preferences.mediaCache, cacheLocation, ...wishes } }));
  await tidyMediaCache(context.folders.userData);
  expect(readdirSync(folder).sort()).toEqual(Object.keys(FILES).filter((name) => !gone.includes(name)).sort());
});

test('rendered previews go when nobody has used them for long, and not for their size', async () => {
  const folder = context.at('data/Scratch/Previews');
  mkdirSync(folder, { recursive: true });
  const now = Date.now() / 1000;
  // By size, even the newest preview would go, since one alone has 2 GB. That the one of 80 days
  // stays and those of 100 go shows that limit-size is taken as an age limit here.
  const preferences = { ...defaultPreferences().mediaCache, automaticCacheManagement: 'limit-size', maximumCacheSizeGb: 1 };
  writeFileSync(context.at('data/preferences.json'), JSON.stringify({ mediaCache: preferences }));
  const previews = {
    'seq_a-0-90-0123abcd.mov': 80, 'seq_a-90-95-0123abcd.mov': 100, 'seq_a-95-99-0123abcd-m9x2k1ab.mov': 100, 'seq_a-95-99-0123abcd-m9x2k1ac.webm': 100, 'holiday.mov': 999,
  };
  for (const [name, days] of Object.entries(previews)) {
    writeFileSync(path.join(folder, name), '');
    truncateSync(path.join(folder, name), 2 * 2 ** 30);
    utimesSync(path.join(folder, name), now - days * DAY, now - days * DAY);
  }
  await tidyMediaCache(context.folders.userData);
  expect(readdirSync(folder).sort()).toEqual(['holiday.mov', 'seq_a-0-90-0123abcd.mov']);
});
