// `npm test`: the checks, a build, then every test. Arguments go to vitest: `npm test -- --project node time`.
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
run(process.execPath, [path.join(ROOT, 'scripts/check.mjs')]);
const { build } = await import('./build.mjs');
await build();
const vitest = (...args) => run(path.join(ROOT, 'node_modules/.bin/vitest'), ['run', ...args]);
const chosen = process.argv.slice(2);
if (chosen.length > 0) vitest(...chosen);
else {
  // The whole program wants the machine to itself: its tests follow the others.
  vitest('--project', 'node', '--project', 'page');
  vitest('--project', 'program');
}
