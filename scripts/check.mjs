// `npm run check`: types, lint with cycles, the layers and the translations, side by side.
import { spawn } from 'node:child_process';
import path from 'node:path';
import { installPackages, ROOT } from './setup.mjs';

installPackages();
const bin = (name) => path.join(ROOT, 'node_modules', '.bin', name);
const checks = {
  types: [bin('tsc'), ['-p', ROOT]],
  lint: [bin('oxlint'), ['--quiet']],
  layers: [process.execPath, [path.join(ROOT, 'scripts/layers.mjs')]],
  translations: [process.execPath, [path.join(ROOT, 'scripts/catalogues.mjs')]],
};
const results = await Promise.all(Object.entries(checks).map(([name, [command, args]]) => new Promise((done) => {
  let output = '';
  const child = spawn(command, args, { cwd: ROOT });
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => { output += text; });
  child.on('close', (code) => {
    if (code !== 0) console.error(`${name}:\n${output}`);
    done(code === 0);
  });
})));
if (results.includes(false)) process.exit(1);
console.log(`${Object.keys(checks).join(', ')}: fine`);
