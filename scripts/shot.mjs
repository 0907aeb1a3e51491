// Starts the program on a display of its own and saves a picture of its window:
//   node scripts/shot.mjs out.png [--light] [--size=1024x680] [--language=ar-XB] [--click=selector …] [--key=Control+K …]
//     [--type=text …] [--wait=selector …] [--file=/path …]
// Clicks, keys, texts and waits happen in the order given; selectors are Playwright's, such as "text=New project".
// What the page writes to its console as an error is printed.
import path from 'node:path';
import { runnerImport } from 'vite';
import { build } from './build.mjs';
import { ROOT } from './setup.mjs';

const [target, ...rest] = process.argv.slice(2);
if (!target) {
  console.error('Usage: node scripts/shot.mjs out.png [--light] [--size=1024x680] [--click=selector …]');
  process.exit(1);
}
const options = rest.map((argument) => /^--([a-z]+)(?:=(.*))?$/s.exec(argument)?.slice(1) ?? [argument, '']);
const valueOf = (name) => options.find(([key]) => key === name)?.[1];
const STEPS = {
  click: (page, selector) => page.click(selector),
  key: (page, key) => page.keyboard.press(key),
  type: (page, text) => page.keyboard.type(text),
  wait: (page, selector) => page.waitForSelector(selector),
};

await build();
const { module: { startProgram } } = await runnerImport(path.join(ROOT, 'test/program.ts'), { configFile: false, logLevel: 'error' });
const [width, height] = (valueOf('size') ?? '1440x900').split('x').map(Number);
const program = await startProgram({
  settings: { theme: options.some(([key]) => key === 'light') ? 'light' : 'dark', language: valueOf('language') ?? 'en', onboardingDone: true },
  args: options.filter(([key]) => key === 'file').map(([, file]) => path.resolve(file)),
  size: [width, height],
});
try {
  const { page } = program;
  page.setDefaultTimeout(10_000);
  page.on('console', (message) => { if (message.type() === 'error') console.error(message.text()); });
  page.on('pageerror', (error) => console.error(error));
  await page.waitForFunction(() => document.querySelector('#root')?.childElementCount);
  for (const [key, value] of options) await STEPS[key]?.(page, value);
  // Two frames, so that what the last step changed is drawn.
  await page.evaluate(() => document.fonts.ready.then(() => new Promise((drawn) => { requestAnimationFrame(() => requestAnimationFrame(drawn)); })));
  await page.waitForTimeout(250);
  await page.screenshot({ path: target });
  console.log(target);
} finally {
  await program.close();
}
