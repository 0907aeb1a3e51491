// Builds the pages (dist/pages), the main process (dist/main) and the helper program (dist/helper).
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { writeNotices } from './notices.mjs';
import { ROOT } from './setup.mjs';

const STAMP = path.join(ROOT, 'dist', '.built');

/** Names, sizes and times of all sources: equal text, equal build. */
function fingerprint() {
  const lines = [];
  const note = (file) => {
    const { size, mtimeMs } = statSync(file);
    lines.push(`${file} ${size} ${mtimeMs}`);
  };
  const noteAll = (folder) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const file = `${folder}/${entry.name}`;
      if (entry.isDirectory()) noteAll(file);
      else if (!/\.test\.tsx?$/.test(file)) note(file);
    }
  };
  for (const folder of ['src', 'renderer', 'packages']) noteAll(path.join(ROOT, folder));
  for (const file of ['package-lock.json', 'scripts/build.mjs']) note(path.join(ROOT, file));
  return lines.join('\n');
}

/** A program that runs from an earlier build still loads its files, so a build removes only what is older than a day. */
function removeOldFiles(folder) {
  const yesterday = Date.now() - 24 * 3600 * 1000;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const file = path.join(folder, entry.name);
    if (entry.isDirectory()) removeOldFiles(file);
    else if ((statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? yesterday) < yesterday) rmSync(file, { force: true });
  }
}

/** The page learns its language before it runs the application, whose code travels and is read meanwhile. */
const loadApplicationEarly = {
  name: 'load-application-early',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { bundle }) => {
      const chunkOf = (module) => Object.values(bundle).find(({ facadeModuleId }) => facadeModuleId?.endsWith(module));
      const needed = new Set([chunkOf('/app/mount.tsx')]);
      for (const { imports } of needed) for (const name of imports) needed.add(bundle[name]);
      const chunks = [...needed].filter(({ fileName }) => !html.includes(fileName));
      const styles = new Set(chunks.flatMap(({ viteMetadata }) => [...viteMetadata.importedCss]));
      // Texts laid out without it cost a search through the computer's fonts, and are laid out again.
      const [font] = Object.keys(bundle).filter((file) => /\/inter-latin-wght-normal-/.test(file));
      const link = (file, attrs) => ({ tag: 'link', attrs: { ...attrs, crossorigin: true, href: `/${file}` }, injectTo: 'head' });
      return [
        ...chunks.map(({ fileName }) => link(fileName, { rel: 'modulepreload' })),
        ...[...styles].map((file) => link(file, { rel: 'preload', as: 'style' })),
        link(font, { rel: 'preload', as: 'font', type: 'font/woff2' }),
        // All else waits for the language, so it doesn't queue behind the files.
        { ...link('language', { rel: 'preload', as: 'fetch' }), injectTo: 'head-prepend' },
      ];
    },
  },
};

/** How programs for Node are built, with all packages in them: that is read in half the time. */
export const FOR_NODE = {
  emptyOutDir: false, target: 'node20', minify: false,
  rolldownOptions: {
    output: {
      // All files lie in one folder, where they look for their neighbours.
      entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js',
      // What a program loads while it starts can't wait for the end of that.
      codeSplitting: { groups: [{ name: 'common', minShareCount: 2 }] },
    },
  },
};

const isBuiltFrom = (sources) => existsSync(STAMP) && readFileSync(STAMP, 'utf8') === sources;

export const isBuilt = () => isBuiltFrom(fingerprint());

export async function build({ force = false } = {}) {
  const now = fingerprint();
  if (!force && isBuiltFrom(now)) return;
  // Tests build the program that people use, too: not the slower one for development.
  const { NODE_ENV = '' } = process.env;
  process.env.NODE_ENV = 'production';
  const { build: bundle } = await import('vite');
  const { default: react } = await import('@vitejs/plugin-react');
  console.log('Building …');
  const common = { configFile: false, logLevel: 'warn', root: ROOT };
  const node = (entry, outDir) => bundle({
    ...common,
    ssr: { noExternal: true },
    build: { ssr: entry, outDir, ...FOR_NODE },
  });
  const work = [
    bundle({
      ...common,
      root: path.join(ROOT, 'renderer'),
      plugins: [react(), loadApplicationEarly],
      worker: { format: 'es' },
      build: {
        outDir: path.join(ROOT, 'dist', 'pages'), emptyOutDir: false, target: 'chrome120', modulePreload: { polyfill: false },
        chunkSizeWarningLimit: 4000,
        // The page's policy refuses data: addresses for scripts and workers.
        assetsInlineLimit: 0,
      },
    }),
    node(path.join(ROOT, 'src/main/main.ts'), path.join(ROOT, 'dist/main')),
  ];
  const helper = path.join(ROOT, 'packages/helper/movri-helper.ts');
  if (existsSync(helper)) work.push(node(helper, path.join(ROOT, 'dist/helper')));
  await Promise.all(work).finally(() => { process.env.NODE_ENV = NODE_ENV; });
  removeOldFiles(path.join(ROOT, 'dist'));
  writeNotices();
  mkdirSync(path.dirname(STAMP), { recursive: true });
  writeFileSync(STAMP, now);
}

/** Before tests of the whole program. */
export const setup = () => build();

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build({ force: true });
