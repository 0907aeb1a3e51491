// Fills a folder with films, photos and sounds of many kinds, to try the program by hand: node scripts/footage.mjs FOLDER
import path from 'node:path';
import { runnerImport } from 'vite';
import { ROOT } from './setup.mjs';

const [folder] = process.argv.slice(2);
if (!folder) {
  console.error('Usage: node scripts/footage.mjs FOLDER');
  process.exit(1);
}
const { module: { makeFootage } } = await runnerImport(path.join(ROOT, 'test/footage.ts'), { configFile: false, logLevel: 'error' });
await makeFootage(path.resolve(folder), path.join(ROOT, 'resources/library'));
