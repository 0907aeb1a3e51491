// `npm run bench` measures how fast the program is and prints a table: name, value, unit, target. With `--json` it prints
// the same as a list of {name, value, unit, target}. Words pick areas: `npm run bench -- sound start`.
//
// Each room adds figures of its own: a module `<area>Figures.ts` exports one function `<area>Figures`, which answers a
// list of records. A record has a `name`, its value under the key that says its unit (see UNITS), and a `target` or
// `limit`. Modules in renderer/bench run in a page of Chromium, those in test/ in Node, where they drive the whole
// program. They run one after the other. Timings are medians of several runs.
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { installPackages, installPrograms, ROOT } from './setup.mjs';

const UNITS = {
  ms: 'ms', seconds: 's', framesPerSecond: 'frames/s', speed: '× real time', megabytesPerSecond: 'MB/s', megabytes: 'MB',
};
const SUFFIX = 'Figures.ts';
const PAGE_LIMIT_MS = 10 * 60_000;

const args = process.argv.slice(2);
const asJson = args.includes('--json');
const wanted = args.filter((argument) => !argument.startsWith('--'));

/** The areas of a folder, as [area, module] in alphabetical order. */
const areasIn = (folder) => readdirSync(path.join(ROOT, folder)).filter((name) => name.endsWith(SUFFIX)).sort()
  .map((name) => [name.slice(0, -SUFFIX.length), `${folder}/${name}`])
  .filter(([area]) => wanted.length === 0 || wanted.includes(area));

const rounded = (value) => value && Number(value.toPrecision(3));

function figureOf(record) {
  const key = Object.keys(UNITS).find((name) => name in record);
  if (!key) throw new Error(`The figure "${record.name}" has no value under a known unit: ${Object.keys(UNITS).join(', ')}`);
  return { name: record.name, value: rounded(record[key]), unit: UNITS[key], target: rounded(record.target ?? record.limit) };
}

async function* pageFigures(areas) {
  if (areas.length === 0) return;
  const { createServer } = await import('vite');
  const { chromium } = await import('playwright-core');
  const server = await createServer({
    root: ROOT, configFile: false, logLevel: 'error', server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    worker: { format: 'es' }, appType: 'custom',
    // Found late, a dependency would reload the page.
    optimizeDeps: { include: ['immer', 'mediabunny'] },
    plugins: [{
      name: 'bench-page',
      configureServer: ({ middlewares }) => void middlewares.use('/bench', (_, reply) => {
        reply.setHeader('Content-Type', 'text/html').end('<!doctype html><title>Bench</title>');
      }),
    }],
  });
  await server.listen();
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--enable-unsafe-swiftshader', '--autoplay-policy=no-user-gesture-required', '--disable-background-networking'],
  });
  try {
    const origin = server.resolvedUrls.local[0];
    for (const [area, module] of areas) {
      const page = await browser.newPage();
      page.setDefaultTimeout(PAGE_LIMIT_MS);
      await page.goto(`${origin}bench`);
      yield* await page.evaluate(async ([url, name]) => (await import(url))[name](), [`/${module}`, `${area}Figures`]);
      await page.close();
    }
  } finally {
    await browser.close();
    await server.close();
  }
}

async function* programFigures(areas) {
  if (areas.length === 0) return;
  const { runnerImport } = await import('vite');
  const { build } = await import('./build.mjs');
  await build();
  for (const [area, module] of areas) {
    const { module: { [`${area}Figures`]: measure } } = await runnerImport(path.join(ROOT, module), { configFile: false, logLevel: 'error' });
    yield* await measure();
  }
}

installPackages();
installPrograms({ test: true });
// What a build says has no place in the list.
if (asJson) console.log = console.error;
const figures = [];
const COLUMNS = [['name', 64], ['value', 10], ['unit', 12], ['target', 10]];
const row = (values) => COLUMNS.map(([name, width]) => {
  const text = String(values[name] ?? '');
  return typeof values[name] === 'number' ? text.padStart(width) : text.padEnd(width);
}).join('  ').trimEnd();
if (!asJson) console.log(row({ name: 'name', value: '     value', unit: 'unit', target: '    target' }));
for (const list of [programFigures(areasIn('test')), pageFigures(areasIn('renderer/bench'))]) {
  for await (const record of list) {
    const figure = figureOf(record);
    figures.push(figure);
    if (!asJson) console.log(row(figure));
  }
}
if (asJson) process.stdout.write(`${JSON.stringify(figures, null, 2)}\n`);
process.exit();
