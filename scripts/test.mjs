// `npm test`: the checks, then every test. Arguments go straight to vitest, so that nobody waits for a neighbour's
// half-written file: `npm test -- --project node time`.
import { spawnSync } from 'node:child_process';
import path from 'node:path';
import { checkNode, installPackages, installPrograms, ROOT } from './setup.mjs';

checkNode();
installPackages();
installPrograms({ test: true });
const run = (command, args) => {
  const { status } = spawnSync(command, args, { cwd: ROOT, stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};
const vitest = (...args) => run(path.join(ROOT, 'node_modules/.bin/vitest'), ['run', ...args]);
const chosen = process.argv.slice(2);
if (chosen.length > 0) vitest(...chosen);
else {
  run(process.execPath, [path.join(ROOT, 'scripts/check.mjs')]);
  // The whole program wants the machine to itself: its tests follow the others.
  vitest('--project', 'node', '--project', 'page');
  vitest('--project', 'program');
}
