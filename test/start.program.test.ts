/*
 * Drives the running program from outside through its life: starts and second starts, closing,
 * crashes, dialogs and requests by other local processes. Tests reach it on three levels:
 * functions run in its page, which call the `movri` bridge; xdotool, for real focus, keys and
 * clicks; and signals, /proc and files in its user data folder for what the page can't show. Such
 * effects come from other processes at their own pace, so tests wait with `until` or on the page
 * before they compare. Tests start a program of their own and share none.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { closePrograms, Program, startProgram, until } from './program';

afterEach(closePrograms);

interface Movri {
  invoke(name: string, payload?: unknown): Promise<unknown>;
  on(name: string, listener: (payload: unknown) => void): () => void;
  pathForFile(file: File): string;
}

/** One request of the page, as the program's own screens make it. */
const invoke = ({ page }: Program, name: string, payload?: unknown) => page.evaluate(
  ([request, value]) => (globalThis as unknown as { movri: Movri }).movri.invoke(request as string, value), [name, payload],
);

test('the window opens in the chosen theme and language, and settings survive a restart', async () => {
  const program = await startProgram({ settings: { theme: 'light', language: 'ar-XB' } });
  const document = () => program.page.evaluate(() => {
    const { lang, dir, dataset } = globalThis.document.documentElement;
    return { lang, dir, product: dataset.product };
  });
  // ar-XB is the pseudo-locale for layouts from right to left: the page still calls itself
  // English, but its direction is turned.
  expect(await document()).toEqual({ lang: 'en', dir: 'rtl', product: 'editor' });
  expect(await invoke(program, 'app:info')).toMatchObject({ name: 'Movri Video Editor', theme: 'light' });

  await invoke(program, 'settings:set', { theme: 'dark', language: 'en', versions: 7 });
  // Local storage lies in the browser's profile rather than in the settings, so the restart has
  // two stores to bring back.
  await program.page.evaluate(() => { localStorage.setItem('kept', 'by the window'); });
  // A page has the language that is chosen while it loads.
  await program.page.reload();
  // A reload resolves with the load event, which doesn't tell that the page's script has set its
  // attributes. Reading before that could find no product.
  await program.page.waitForFunction(() => globalThis.document.documentElement.dataset.product);
  expect(await document()).toEqual({ lang: 'en', dir: 'ltr', product: 'editor' });
  await program.quit();
  // As a crash leaves it behind, on a computer that got another name since.
  symlinkSync('another-computer-1', path.join(program.userData, 'window/SingletonLock'));
  // Chromium's lock is a link to a host name and a process number, here process 1 on
  // another-computer. A start that took it for a browser still running wouldn't get to the checks
  // below.
  await program.start();
  expect(await document()).toEqual({ lang: 'en', dir: 'ltr', product: 'editor' });
  expect(await invoke(program, 'settings:get')).toMatchObject({ theme: 'dark', language: 'en', versions: 7 });
  expect(await program.page.evaluate(() => localStorage.getItem('kept'))).toBe('by the window');
});

test('a window that follows the desktop changes with its dark mode', async () => {
  const program = await startProgram({ settings: { theme: 'system' } });
  const theme = async () => (await invoke(program, 'app:info') as { theme: string }).theme;
  for (const colorScheme of ['dark', 'light'] as const) {
    await program.page.emulateMedia({ colorScheme });
    await until(async () => await theme() === colorScheme, `the ${colorScheme} theme`);
    await program.page.waitForFunction((expected) => document.documentElement.dataset.theme === expected, colorScheme);
  }
});

test('a second start hands its files over and brings the window forward', async () => {
  const program = await startProgram();
  await program.page.waitForFunction(() => document.querySelector('#root')?.childElementCount);
  const films = ['one.mp4', 'ä 2.mov'].map((name) => path.join(program.folder, name));
  for (const film of films) writeFileSync(film, '');
  await program.page.evaluate(() => {
    const received: unknown[] = [];
    Object.assign(globalThis, { received });
    (globalThis as unknown as { movri: Movri }).movri.on('notify:files', (files) => received.push(files));
  });
  const editor = program.findWindow('movri-video-editor');
  const focused = () => program.xdotool('getwindowfocus', '-f');
  // The search at depth 0 yields the root window. Taking the focus there first matters: if the
  // editor still had it, the last wait would succeed without any second start.
  program.xdotool('windowfocus', program.xdotool('search', '--maxdepth', '0', ''));
  expect(focused()).not.toBe(editor);
  // One of them is named from the folder in which it starts.
  expect(await program.startAgain([path.relative('', films[0]!), path.join(program.folder, 'missing.mp4'), films[1]!])).toBe(0);
  // The first message carries the whole list: both films in the order given, the relative one made
  // absolute, and missing.mp4 left out.
  expect(await until(
    () => program.page.evaluate(() => (globalThis as unknown as { received: unknown[] }).received[0]), 'the files',
  )).toEqual(films);
  await until(() => focused() === editor, 'the window to come forward');
});

test('a film that was named but isn\'t there is told of, at the first start and at others', async () => {
  const program = await startProgram({ args: ['/gone/first.mp4'] });
  await program.page.getByText('File not found: /gone/first.mp4').waitFor();
  expect(await program.startAgain(['/gone/second.mp4'])).toBe(0);
  await program.page.getByText('File not found: /gone/second.mp4').waitFor();
});

test('films that are opened one by one while the program starts come into the timeline in that order', async () => {
  const program = new Program({ settings: { onboardingDone: true } });
  const photos = ['one.png', 'two.png', 'three.png', 'four.png'].map((name) => path.join(program.folder, name));
  for (const photo of photos) execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:s=64x64', '-frames:v', '1', photo]);
  const [first, ...others] = photos;
  const started = program.start([first!]);
  // Starts that come before the first one has its socket might take themselves for the first, and
  // the photos would not meet in one window.
  await until(() => readdirSync(program.userData).includes('instance-1.socket'), 'the first start');
  // Each start has ended before the next begins, so the order of the photos is settled here and
  // not left to chance.
  for (const photo of others) expect(await program.startAgain([photo])).toBe(0);
  await started;
  await program.page.locator('[data-clip]').nth(3).waitFor();
  const names = await program.page.locator('[data-clip]').allInnerTexts();
  expect(names.map((name) => name.trim())).toEqual(photos.map((photo) => path.basename(photo)));
});

test('a start while the program is closing waits for its end, and then opens its file', async () => {
  const program = await startProgram({ settings: { onboardingDone: true } });
  await invoke(program, 'helper', { method: 'media.engine' });
  // The folder in the pattern keeps out the helpers of other programs. It has to match one
  // process: two numbers on two lines would become NaN.
  const helper = Number(execFileSync('pgrep', ['-f', `movri-helper.js serve.*${program.userData}`], { encoding: 'utf8' }));
  const photo = path.join(program.folder, 'photo.png');
  writeFileSync(photo, '');
  // Closing takes as long as the helper's last job needs.
  process.kill(helper, 'SIGSTOP');
  await program.page.close({ runBeforeUnload: true });
  // The timer has to be set before the start is awaited, because that start isn't through until
  // the stopped helper goes on. For these two seconds the old program is caught in its closing.
  setTimeout(() => process.kill(helper, 'SIGCONT'), 2000);
  await program.start([photo]);
  await program.page.getByText('photo.png').first().waitFor();
});

/** What every local program can see: the command lines of all others. */
const commandLines = () => readdirSync('/proc').filter((name) => /^\d+$/.test(name)).map((pid) => {
  // A process can end between the listing and the read. It then counts as an empty command line
  // instead of failing the test.
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
});

/** The number of one of the browser's processes, by its command line. */
const partOfBrowser = ({ userData }: Program, kind: string) => execFileSync('pgrep', ['-f', kind], { encoding: 'utf8' }).split('\n').map(Number)
  .find((pid) => pid && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(userData));

test('a window whose browser loses its connections, as where memory runs out, reaches the program and its files again', async () => {
  const program = await startProgram();
  const photo = path.join(program.folder, 'photo.png');
  writeFileSync(photo, 'here');
  // Nothing of the window is still on its way then.
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await program.page.getByText('Drag clips here').waitFor();
  // Chromium runs its network service in a process of its own. Killing it cuts the page's
  // connections while page and program live on.
  process.kill(partOfBrowser(program, 'utility-sub-type=network')!, 'SIGKILL');
  const read = async () => program.page.evaluate(async (address) => (await fetch(address)).text(), await invoke(program, 'media:url', photo) as string);
  // Failed tries become an empty text, which counts as not yet there, so `until` goes on.
  expect(await until(() => read().catch(() => ''), 'the file')).toBe('here');
});

test('a graphics card that is reset again and again draws for the page each time it is back', async () => {
  const program = await startProgram();
  await program.page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { id: 'drawn' });
    canvas.getContext('webgl2');
    // Without preventDefault on the loss, WebGL doesn't restore a context, and the second event
    // wouldn't come.
    canvas.addEventListener('webglcontextlost', (event) => event.preventDefault());
    canvas.addEventListener('webglcontextrestored', () => { canvas.title += 'back '; });
    document.body.append(canvas);
  });
  // The title grows by one word per recovery, so the exact texts also show that none came twice.
  // The next kill waits until the card is back.
  for (const times of ['back ', 'back back ']) {
    process.kill(partOfBrowser(program, 'type=gpu-process')!, 'SIGKILL');
    await until(() => program.page.evaluate((title) => document.querySelector<HTMLElement>('#drawn')!.title === title, times), 'the card', 15_000);
  }
});

test('where the graphics card is turned off, pages draw without it', async () => {
  const program = await startProgram({ settings: { hardwareOff: true } });
  // Arguments in /proc end with a zero character. With it in the search, longer options that begin
  // the same, such as --disable-gpu-compositing, don't count.
  expect(commandLines().filter((line) => line.includes(program.userData) && line.includes('--disable-gpu\0'))).toHaveLength(1);
  expect(await program.page.evaluate(() => new OffscreenCanvas(1, 1).getContext('webgl2') !== null)).toBe(true);
});

test('another local program that knocks at the port gets nothing', async () => {
  const program = await startProgram();
  // The port stands in the command line of a process of the program, which other local programs
  // can read as well. Lines without it give undefined and are skipped by find.
  const port = commandLines().filter((line) => line.includes(program.userData))
    .map((line) => /MAP movri-app\.localhost 127\.0\.0\.1:(\d+)/.exec(line)?.[1]).find(Boolean);
  const url = await invoke(program, 'media:url', '/etc/hostname') as string;
  const knock = (address: string, headers: Record<string, string> = {}) => new Promise<[number | undefined, string]>((resolve, reject) => {
    http.get({ port, path: address, headers: { host: 'movri-app.localhost', ...headers } }, (reply) => {
      let body = '';
      reply.setEncoding('utf8').on('data', (text: string) => { body += text; }).on('end', () => resolve([reply.statusCode, body]));
    }).on('error', reject);
  });
  // The counter-check: from the page the same file is answered with 200, so the 403 below comes
  // from who asks and not from a missing file.
  expect(await program.page.evaluate(async (address) => (await fetch(address)).status, url)).toBe(200);
  expect(await knock('/')).toEqual([403, '']);
  expect(await knock(new URL(url).pathname)).toEqual([403, '']);
  // Even with the page's own origin, the upgrade gets no reply at all: the connection is dropped,
  // which Node reports as a hang-up.
  await expect(knock('/desktop-shell/socket', { connection: 'upgrade', upgrade: 'websocket', origin: 'http://movri-app.localhost' }))
    .rejects.toThrow('socket hang up');
});

test('closing with unsaved work asks first, and only "Close without saving" ends the program', async () => {
  const program = await startProgram();
  const { page } = program;
  await page.evaluate(() => { addEventListener('beforeunload', (event) => event.preventDefault()); });
  const question = () => program.findWindow('zenity');

  await page.close({ runBeforeUnload: true });
  const first = await until(question, 'the question');
  // Return presses the button that has the focus at first, which keeps the window open. The
  // question must then be gone, or the next wait would find the old one.
  program.xdotool('windowfocus', '--sync', first, 'key', 'Return');
  await until(() => question() === '', 'the question to go');
  expect(await page.evaluate(() => document.visibilityState)).toBe('visible');

  await page.close({ runBeforeUnload: true });
  const second = await until(question, 'the question again');
  program.xdotool('windowfocus', '--sync', second, 'key', 'Tab', 'Return');
  expect(await program.ended()).toBe(0);
});

test('a program that the desktop ends at log-out first lets its page put unsaved work away', async () => {
  const program = await startProgram();
  await program.page.evaluate(() => {
    addEventListener('beforeunload', (event) => {
      const { movri } = globalThis as unknown as { movri: Movri };
      // A long film, of which something is still being written.
      setTimeout(() => {
        // Six characters three million times are the 18,000,000 that are read back at the end.
        // Neither call is awaited, so the program hears of the closing while it may still be
        // writing.
        void movri.invoke('project:autosave', { key: 'last', text: 'words '.repeat(3_000_000) });
        void movri.invoke('app:closing', { unsaved: true, exports: 0 });
      }, 1000);
      event.preventDefault();
    });
  });
  await program.quit();
  expect(readFileSync(path.join(program.userData, 'autosave/last.movrivid'), 'utf8')).toHaveLength(18_000_000);
});

test('text fields have a menu of their own, which also pastes', async () => {
  const program = await startProgram();
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).waitFor();
  await page.waitForLoadState('networkidle');
  await page.evaluate(() => {
    const field = Object.assign(document.createElement('input'), { id: 'field', value: 'ä b' });
    field.style.cssText = 'position: fixed; inset: 300px auto auto 300px; z-index: 1';
    document.body.append(field);
  });
  const choose = async (name: string) => {
    program.xdotool('mousemove', '320', '310', 'click', '3');
    await page.getByRole('menuitem', { name }).click();
  };
  // Cut empties the field, and the two pastes put 'ä b' into it twice, which gives 'ä bä b'.
  for (const name of ['Select all', 'Cut', 'Paste', 'Paste']) await choose(name);
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#field')?.value === 'ä bä b');
});

test('the page learns the paths of files that are given to it, and the browser does nothing of its own', async () => {
  const program = await startProgram();
  const { page } = program;
  const film = path.join(program.folder, 'ä film.mp4');
  writeFileSync(film, '');
  await page.evaluate(() => {
    const seen: string[] = [];
    Object.assign(globalThis, { seen });
    const { movri } = globalThis as unknown as { movri: Movri };
    const note = (event: string, files: FileList | null | undefined) => seen.push(event, ...[...files ?? []].map((file) => movri.pathForFile(file)));
    const input = Object.assign(document.createElement('input'), { type: 'file', id: 'chooser', multiple: true });
    input.addEventListener('change', () => note('chosen', input.files));
    const target = document.createElement('div');
    target.style.cssText = 'position: fixed; inset: 300px 400px 400px 300px; z-index: 9';
    // An element takes drops only if it cancels dragover.
    target.addEventListener('dragover', (event) => event.preventDefault());
    target.addEventListener('drop', (event) => note('dropped', event.dataTransfer?.files));
    // A control that keeps its keys to itself keeps them from the browser too.
    const field = Object.assign(document.createElement('input'), { id: 'field' });
    field.addEventListener('keydown', (event) => event.stopPropagation());
    document.body.append(input, target, field);
  });
  await program.chooseFiles('#chooser', [film, '/etc/hostname']);
  await program.dropFiles(500, 400, [film, '/etc']);
  // This point is outside the target. A browser left to itself would open the film in place of the
  // page; here nothing may happen.
  await program.dropFiles(20, 880, [film]);
  const { seen } = await page.waitForFunction(() => (globalThis as unknown as { seen: string[] }).seen.length >= 6 && globalThis).then(
    (handle) => handle.evaluate((global) => ({ seen: (global as unknown as { seen: string[] }).seen })),
  );
  expect(seen).toEqual(['chosen', film, '/etc/hostname', 'dropped', film, '/etc']);

  await page.focus('#field');
  // These keys go to the focused field, whose listener stops them on their way up. The next line
  // clicks elsewhere first and then tries them again, with more.
  program.xdotool('mousemove', '700', '20', 'key', 'ctrl+r', 'F5');
  program.xdotool('click', '1', 'key', 'ctrl+r', 'ctrl+w', 'F5', 'alt+Left', 'ctrl+plus', 'ctrl+t', 'ctrl+p');
  await page.evaluate(() => { location.href = 'https://www.example.org/'; });
  // A reload or another page would have lost `seen`, and a zoom would have changed
  // devicePixelRatio.
  expect(await page.evaluate(() => [(globalThis as unknown as { seen: string[] }).seen.length, location.href, devicePixelRatio]))
    .toEqual([6, 'http://movri-app.localhost/', 1]);
});

test('a page that crashes starts again, and its dump stays on this computer', async () => {
  const program = await startProgram();
  const { page } = program;
  await page.evaluate(() => { Object.assign(globalThis, { before: true }); });
  const session = await page.context().newCDPSession(page);
  // The page dies before it can answer, so the command isn't awaited and its failure is dropped.
  void session.send('Page.crash').catch(() => undefined);
  await until(() => readdirSync(path.join(program.userData, 'crashes/pending')).some((name) => name.endsWith('.dmp')), 'the dump');
  await program.reattach();
  // After reattach, the page is read from `program` again instead of from the old variable. The
  // missing mark shows that its scripts started afresh.
  expect(await program.page.evaluate(() => 'before' in globalThis)).toBe(false);
  expect(await invoke(program, 'app:info')).toMatchObject({ name: 'Movri Video Editor' });
});

test('a dialog that is open when the window closes goes with the program', async () => {
  const program = await startProgram();
  void invoke(program, 'dialog:files').catch(() => undefined);
  await until(() => program.findWindow('zenity'), 'the dialog');
  await program.page.close();
  expect(await program.ended()).toBe(0);
  await expect.poll(() => program.findWindow('zenity')).toBe('');
});

test('a disk that never answers doesn\'t keep the program from ending, and from starting again', async () => {
  const program = await startProgram();
  // Nobody ever writes into it.
  const silent = path.join(program.folder, 'silent.mp4');
  // Opening a named pipe for reading blocks until somebody opens it for writing, which is how the
  // disk is made silent.
  execFileSync('mkfifo', [silent]);
  void invoke(program, 'sx:project.read', [silent]).catch(() => undefined);
  await invoke(program, 'app:info');
  await program.page.close();
  await program.ended();
  await program.start();
  expect(await invoke(program, 'app:info')).toMatchObject({ name: 'Movri Video Editor' });
});

test('without the program for dialogs, the window still asks and closes', async () => {
  const programs = mkdtempSync(path.join(tmpdir(), 'programs-'));
  onTestFinished(() => rmSync(programs, { recursive: true }));
  for (const name of readdirSync('/usr/bin')) if (name !== 'zenity') symlinkSync(`/usr/bin/${name}`, path.join(programs, name));
  const program = await startProgram({ env: { PATH: programs } });
  const { page } = program;
  // Success becomes an empty text, so a dialog that opened would fail the test too.
  expect(await invoke(program, 'dialog:files').then(() => '', (error: Error) => error.message)).toContain('sudo apt-get install zenity');
  await page.evaluate(() => { addEventListener('beforeunload', (event) => event.preventDefault()); });
  // With a listener, Playwright no longer dismisses dialogs by itself. The confirm takes the place
  // of the zenity question, and accepting it closes the window.
  page.on('dialog', (dialog) => void (dialog.type() === 'confirm' ? dialog.accept() : undefined));
  await page.close({ runBeforeUnload: true });
  expect(await program.ended()).toBe(0);
});
