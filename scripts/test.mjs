// `npm test`: the checks, then every test. Arguments go straight to vitest, so that nobody waits for a neighbour's
// half-written file: `npm test -- --project node time`.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { checkNode, installPackages, installPrograms, ROOT } from './setup.mjs';

checkNode();
installPackages();
installPrograms({ test: true });
const start = (command, args, env) => spawnSync(command, args, { cwd: ROOT, stdio: 'inherit', env: { ...process.env, ...env } }).status ?? 1;
const VITEST = path.join(ROOT, 'node_modules/.bin/vitest');

/** Runs the tests of some projects. Answers whether all passed, and the files that didn't. */
function testAll(...projects) {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-tests-'));
  const list = path.join(folder, 'failed.json');
  try {
    const passed = start(VITEST, ['run', ...projects.flatMap((project) => ['--project', project])], { FAILED_TESTS: list }) === 0;
    return { passed, failed: existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : [] };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

const chosen = process.argv.slice(2);
if (chosen.length > 0) {
  // Whoever changed something hears of a mistake soonest where the quickest tests go first, and the others wait for them.
  const isChange = chosen.some((argument) => argument.startsWith('--changed')) && !chosen.some((argument) => argument.startsWith('--project'));
  const rounds = isChange ? ['node', 'page', 'program'].map((project) => ['--project', project]) : [[]];
  process.exit(rounds.some((round) => start(VITEST, ['run', ...chosen, ...round]) !== 0) ? 1 : 0);
}
if (start(process.execPath, [path.join(ROOT, 'scripts/check.mjs')]) !== 0) process.exit(1);

// Both draw without a graphics card, on all processors: side by side they would only take turns.
const runs = [testAll('node', 'page'), testAll('program')];
if (runs.every(({ passed }) => passed)) process.exit(0);
// A few files that a busy machine was too slow for must not cost a day's work.
const mayTryAgain = process.env.CI && runs.every(({ passed, failed }) => passed || (failed.length > 0 && failed.length <= 8));
if (!mayTryAgain) process.exit(1);
const failed = runs.flatMap((run) => run.failed);
console.warn(`\nIn CI alone, these are tried once more, with the machine to themselves:\n  ${failed.join('\n  ')}\n`);
process.exit(start(VITEST, ['run', '--no-file-parallelism', ...failed]));
