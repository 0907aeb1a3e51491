import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { build } from 'vite';

const ROOT = path.resolve(import.meta.dirname, '..');

/**
 * Builds the main process as an installed Windows copy has it: away from its sources, with the publisher's settings, and
 * on the computer that `pretendedComputer.ts` pretends. Everything else is the program itself. Answers its file.
 */
export async function buildInstalledCopy(folder: string, config: object): Promise<string> {
  const { FOR_NODE } = await import(path.join(ROOT, 'scripts/build.mjs')) as { FOR_NODE: object };
  const program = path.join(folder, 'program');
  const computer = path.join(ROOT, 'packages/app-core/updater/computer.ts');
  await build({
    configFile: false, logLevel: 'error', root: ROOT,
    plugins: [{
      name: 'pretended-computer',
      enforce: 'pre',
      async resolveId(source, importer) {
        const resolved = importer?.startsWith(ROOT) && source.endsWith('/computer') ? await this.resolve(source, importer, { skipSelf: true }) : null;
        return resolved?.id === computer ? path.join(ROOT, 'test/pretendedComputer.ts') : null;
      },
    }],
    build: { ssr: path.join(ROOT, 'src/main/main.ts'), outDir: path.join(program, 'main'), ...FOR_NODE },
  });
  for (const built of ['pages', 'helper']) symlinkSync(path.join(ROOT, 'dist', built), path.join(program, built));
  symlinkSync(path.join(ROOT, 'node_modules'), path.join(folder, 'node_modules'));
  writeFileSync(path.join(folder, 'package.json'), '{"type":"module"}');
  mkdirSync(path.join(program, 'resources'));
  writeFileSync(path.join(program, 'main/update-config.json'), JSON.stringify(config));
  return path.join(program, 'main/main.js');
}
