// `npm start`: sets up what is missing, builds what changed, and opens the editor.
import { spawnSync } from 'node:child_process';
import path from 'node:path';
import { isBuilt } from './build.mjs';
import { checkNode, installPackages, installPrograms, ROOT } from './setup.mjs';

checkNode();
if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error('The editor needs a graphical display, and none is set. Start it from a desktop session, over "ssh -X", or with "xvfb-run npm start".');
  process.exit(1);
}
installPackages();
installPrograms();
if (!isBuilt()) {
  const { status } = spawnSync(process.execPath, [path.join(ROOT, 'scripts/build.mjs')], { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}
// npm runs this in the project's own folder; files are named from where the person is.
process.chdir(process.env.INIT_CWD ?? '.');
await import('../dist/main/main.js');
