// `npm start`: sets up what is missing, builds what changed, and opens the editor.
import { spawn } from 'node:child_process';
import path from 'node:path';
import { checkNode, installPackages, installPrograms, ROOT } from './setup.mjs';

checkNode();
if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error('The editor needs a graphical display, and none is set. Start it from a desktop session, over "ssh -X", or with "xvfb-run npm start".');
  process.exit(1);
}
installPackages();
installPrograms();
const { build } = await import('./build.mjs');
await build();
// npm runs this in the project's own folder; files are named from where the person is.
const program = spawn(process.execPath, [path.join(ROOT, 'dist/main/main.js'), ...process.argv.slice(2)], { stdio: 'inherit', cwd: process.env.INIT_CWD });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal));
program.on('exit', (code) => process.exit(code ?? 1));
