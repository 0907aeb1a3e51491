// Builds the pages (dist/pages), the main process (dist/main) and the helper program (dist/helper).
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { writeNotices } from './notices.mjs';
import { ROOT } from './setup.mjs';

const SOURCES = ['src', 'renderer', 'packages', 'package-lock.json', 'scripts/build.mjs'];
const STAMP = path.join(ROOT, 'dist', '.built');

/** Names, sizes and times of all sources: equal text, equal build. */
function fingerprint() {
  const lines = [];
  const walk = (file) => {
    const facts = statSync(file);
    if (facts.isDirectory()) for (const name of readdirSync(file).sort()) walk(path.join(file, name));
    else if (!/\.test\.tsx?$/.test(file)) lines.push(`${file} ${facts.size} ${facts.mtimeMs}`);
  };
  for (const source of SOURCES) if (existsSync(path.join(ROOT, source))) walk(path.join(ROOT, source));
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
      const application = Object.values(bundle).find(({ facadeModuleId }) => facadeModuleId?.endsWith('/app/mount.tsx'));
      const chunks = [application, ...application.imports.map((name) => bundle[name])].filter(({ fileName }) => !html.includes(fileName));
      const styles = new Set(chunks.flatMap(({ viteMetadata }) => [...viteMetadata.importedCss]));
      const link = (file, attrs) => ({ tag: 'link', attrs: { ...attrs, crossorigin: true, href: `/${file}` }, injectTo: 'head' });
      return [
        ...chunks.map(({ fileName }) => link(fileName, { rel: 'modulepreload' })),
        ...[...styles].map((file) => link(file, { rel: 'preload', as: 'style' })),
      ];
    },
  },
};

export async function build({ force = false } = {}) {
  const now = fingerprint();
  if (!force && existsSync(STAMP) && readFileSync(STAMP, 'utf8') === now) return;
  const { build: bundle } = await import('vite');
  const { default: react } = await import('@vitejs/plugin-react');
  console.log('Building …');
  const common = { configFile: false, logLevel: 'warn', root: ROOT };
  const node = (entry, outDir) => bundle({
    ...common,
    build: { ssr: entry, outDir, emptyOutDir: false, target: 'node20', minify: false, rolldownOptions: { output: { entryFileNames: '[name].js' } } },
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
  await Promise.all(work);
  removeOldFiles(path.join(ROOT, 'dist'));
  writeNotices();
  mkdirSync(path.dirname(STAMP), { recursive: true });
  writeFileSync(STAMP, now);
}

/** Before tests of the whole program. */
export const setup = () => build();

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build({ force: true });
