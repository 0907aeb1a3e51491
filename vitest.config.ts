import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { BaseSequencer } from 'vitest/node';
import type { TestSpecification } from 'vitest/node';

const ignored = ['**/node_modules/**', 'dist/**'];
const notInNode = ['**/*.browser.test.*', '**/*.program.test.*', ...ignored];
/** Pure functions. Their test files needn't be kept apart, and load what they share once. */
const RULES = ['src/core/**/*.test.ts', 'renderer/model/**/*.test.ts'];
/** For tests that wait for a window. One unsteady test must not cost a day's work; `scripts/unsteady.mjs` names it. */
const RETRIES = process.env.CI ? 1 : 0;

/** Milliseconds. Many of these tests wait for FFmpeg, which several test runs at once make twenty times slower. */
const PATIENCE = 600_000;

/** `--changed` follows imports alone. What a worker runs is tested with the module that starts it. */
const workersAsImports: Plugin = {
  name: 'workers-as-imports',
  enforce: 'pre',
  transform(code) {
    if (this.environment.name !== 'ssr') return null;
    const workers = [...code.matchAll(/new Worker\(new URL\(('[^']+')/g)].map(([, file]) => `() => import(${file})`);
    return workers.length > 0 ? { code: `${code}\nvoid [${workers}];`, map: null } : null;
  },
};

/** Each page keeps the modules that it has read for its next test file. Only where nobody changes them meanwhile. */
const keptModules: Plugin = {
  name: 'kept-modules',
  configureServer: ({ middlewares }) => void middlewares.use((request, response, next) => {
    if (/\.(tsx?|js|css)(\?|$)/.test(request.url ?? '')) {
      const setHeader = response.setHeader.bind(response);
      response.setHeader = (name, value) => setHeader(name, name === 'Cache-Control' ? 'max-age=3600' : value);
    }
    next();
  }),
};

/** On a fresh machine vitest begins with the longest texts. The screens in every language are short ones, and take longest. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => Number(moduleId.includes('/screens.'));
    return (await super.sort(files)).toSorted((a, b) => isLong(b) - isLong(a));
  }
}

/**
 * Rules run in Node (`*.test.ts`), what needs a page in the system's Chromium (`*.browser.test.ts(x)`), and the whole
 * program from its own built files (`test/*.program.test.ts`).
 */
export default defineConfig({
  plugins: [react(), workersAsImports, process.argv.includes('run') && keptModules],
  optimizeDeps: {
    // Found late, a dependency reloads the page in the middle of a test.
    include: [
      'react', 'react-dom', 'react-dom/client', 'react/jsx-dev-runtime', 'immer', 'mediabunny', '@mediabunny/aac-encoder', 'axe-core',
    ],
  },
  test: {
    reporters: ['default', './scripts/unsteady.mjs'],
    // On a busy machine things come late. What never comes is found out all the same.
    expect: { poll: { timeout: 30_000 } },
    sequence: { sequencer: LongestFirst },
    browser: { connectTimeout: PATIENCE },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['**/*.test.ts'],
          exclude: [...notInNode, ...RULES],
          testTimeout: PATIENCE,
          hookTimeout: PATIENCE,
        },
      },
      {
        extends: true,
        test: {
          // Runs with `--project node`, too: vitest takes no notice of capitals.
          name: 'Node',
          include: RULES,
          exclude: notInNode,
          isolate: false,
          testTimeout: PATIENCE,
          hookTimeout: PATIENCE,
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['**/*.browser.test.{ts,tsx}'],
          exclude: ignored,
          testTimeout: PATIENCE,
          hookTimeout: PATIENCE,
          retry: RETRIES,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              // A missing button is told of sooner than a test that takes its time.
              actionTimeout: 60_000,
              launchOptions: {
                executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
                args: [
                  '--disable-background-networking', '--disable-component-update', '--disable-sync',
                  '--enable-unsafe-swiftshader', '--autoplay-policy=no-user-gesture-required',
                ],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          include: ['**/*.program.test.ts'],
          exclude: ignored,
          testTimeout: PATIENCE,
          hookTimeout: PATIENCE,
          globalSetup: 'scripts/build.mjs',
          // Each has a display and a user-data folder of its own.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
          retry: RETRIES,
        },
      },
    ],
  },
});
