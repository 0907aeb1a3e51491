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
const orEnd = (status) => { if (status !== 0) process.exit(status); };
const vitest = (args, env) => start(path.join(ROOT, 'node_modules/.bin/vitest'), ['run', ...args], env);

/**
 * Runs the tests of some projects. Side by side they are quick, but a busy machine may be too slow for those that wait for
 * a window: files that fail so have the machine to themselves once, and fail for good only then.
 */
function testAll(...projects) {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-tests-'));
  const list = path.join(folder, 'failed.json');
  const chosen = projects.flatMap((project) => ['--project', project]);
  try {
    const status = vitest(chosen, { FAILED_TESTS: list });
    if (status === 0) return 0;
    const failed = existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : [];
    if (failed.length === 0 || failed.length > 4) return status;
    console.warn(`\nOnce more, with the machine to themselves:\n  ${failed.join('\n  ')}\n`);
    return vitest([...chosen, '--no-file-parallelism', ...failed]);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

// "node" also means "node-rules".
const chosen = process.argv.slice(2).map((argument, i, all) => (all[i - 1] === '--project' || argument.startsWith('--project=') ? `${argument}*` : argument));
if (chosen.length > 0) orEnd(vitest(chosen));
else {
  orEnd(start(process.execPath, [path.join(ROOT, 'scripts/check.mjs')]));
  // The whole program wants the machine to itself: its tests follow the others.
  orEnd(testAll('node*', 'page'));
  orEnd(testAll('program'));
}
