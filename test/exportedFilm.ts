import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { startProgram, until } from './program';

/** Opens a project's film in the program and exports it as a small file. Answers where that is: in the `Videos` of `home`. */
export async function exportedFilm(home: string, project: string, name: string): Promise<string> {
  mkdirSync(path.join(home, 'Videos'), { recursive: true });
  const program = await startProgram({ args: [project], env: { HOME: home }, settings: { onboardingDone: true } });
  const { page } = program;
  await until(async () => {
    await page.evaluate(() => window.dispatchEvent(new CustomEvent('vyk:export')));
    return page.getByRole('radio', { name: 'Small file' }).isVisible();
  }, 'the film');
  await page.getByRole('radio', { name: 'Small file' }).click();
  await page.getByLabel('File name').fill(name);
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const list = path.join(program.userData, 'exports.json');
  const found = await until(() => {
    try {
      return (JSON.parse(readFileSync(list, 'utf8')) as { path: string }[])[0];
    } catch {
      return undefined;
    }
  }, 'the export', 150_000);
  return found.path;
}
