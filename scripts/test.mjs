// `npm test`: the checks, then every test. Arguments go straight to vitest, so that nobody waits for a neighbour's
// half-written file: `npm test -- --project node time`.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import path from 'node:path';
import { checkNode, installPackages, installPrograms, ROOT } from './setup.mjs';

checkNode();
installPackages();
installPrograms({ test: true });
const start = (command, args) => spawnSync(command, args, { cwd: ROOT, stdio: 'inherit' }).status ?? 1;
const VITEST = path.join(ROOT, 'node_modules/.bin/vitest');

/** For those that run behind others: so many pages, and as many tests in Node. */
const FEW_WORKERS = { VITEST_MAX_WORKERS: String(Math.ceil(availableParallelism() * 0.6)) };

/** Runs the tests of some projects beside others. Answers whether all passed, and the files that didn't. */
async function testAll(projects, { isBehind = false } = {}) {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-tests-'));
  const list = path.join(folder, 'failed.json');
  const [command, ...args] = [...isBehind ? ['nice'] : [], VITEST, 'run', ...projects.flatMap((project) => ['--project', project])];
  const colours = process.stdout.isTTY ? { FORCE_COLOR: '1' } : {};
  try {
    // Two that each redraw the terminal's last lines would draw over each other; into a pipe they write line by line.
    const env = { ...process.env, ...colours, ...isBehind && FEW_WORKERS, FAILED_TESTS: list };
    const run = spawn(command, args, { cwd: ROOT, stdio: ['ignore', 'pipe', 'pipe'], env });
    run.stdout.pipe(process.stdout, { end: false });
    run.stderr.pipe(process.stderr, { end: false });
    const [status] = await once(run, 'close');
    return { passed: status === 0, failed: existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : [] };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

// "node" also means "node-rules".
const chosen = process.argv.slice(2).map((argument, i, all) => (all[i - 1] === '--project' || argument.startsWith('--project=') ? `${argument}*` : argument));
if (chosen.length > 0) process.exit(start(VITEST, ['run', ...chosen]));
if (start(process.execPath, [path.join(ROOT, 'scripts/check.mjs')]) !== 0) process.exit(1);

// The whole program's tests take longest and wait for windows: the others leave them the processors that they want.
const runs = await Promise.all([testAll(['program']), testAll(['node*', 'page'], { isBehind: true })]);
if (runs.every(({ passed }) => passed)) process.exit(0);
// A few files that a busy machine was too slow for must not cost a day's work.
const mayTryAgain = process.env.CI && runs.every(({ passed, failed }) => passed || (failed.length > 0 && failed.length <= 8));
if (!mayTryAgain) process.exit(1);
const failed = runs.flatMap((run) => run.failed);
console.warn(`\nIn CI alone, these are tried once more, with the machine to themselves:\n  ${failed.join('\n  ')}\n`);
process.exit(start(VITEST, ['run', '--no-file-parallelism', ...failed]));
