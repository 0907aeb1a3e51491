/*
 * Sends key events through the system with xdotool and checks what the advanced editor makes of
 * them. For each keyboard layout, every default chord is typed into the shortcut editor, and the
 * chord shown there is compared with the one meant. The tables below turn a key into what xdotool
 * takes: a number by its place, or the system's name. The other test follows a saved workspace
 * across a restart.
 */
import { execFileSync } from 'node:child_process';
import { afterEach, expect, test } from 'vitest';
import { nameKeys, printedSigns } from '../renderer/advanced/core/keys/keyNames';
import { defaultBindings } from '../renderer/advanced/core/keys/keyboardLayout';
import { closePrograms, startProgram } from './program';

afterEach(closePrograms);

/** The system's numbers of keys, by their place: rows of neighbours, from the number of the first one. */
const KEY_NUMBERS = new Map([
  [10, 'Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal'],
  [24, 'KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight'],
  [38, 'KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backquote'],
  [51, 'Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash'],
].flatMap(([first, row]) => (row as string).split(' ').map((code, index) => [code, String(first as number + index)] as const)));

/** Keys whose names the system writes otherwise. */
const SYSTEM_NAMES: Readonly<Record<string, string>> = {
  Space: 'space', ArrowLeft: 'Left', ArrowRight: 'Right', ArrowUp: 'Up', ArrowDown: 'Down', PageUp: 'Prior', PageDown: 'Next',
};

test.each(['us', 'de', 'fr', 'ru'])('on a keyboard "%s", every default chord reaches the editor', async (keyboard) => {
  const program = await startProgram({ settings: { onboardingDone: true, mode: 'advanced' } });
  const { page } = program;
  // Changes the layout on the program's own display only, and before the page is asked for its
  // layout map.
  execFileSync('setxkbmap', [keyboard], { env: { ...process.env, DISPLAY: program.display } });
  await page.getByRole('button', { name: 'Create project' }).click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  await page.getByRole('menuitem', { name: 'Keyboard Shortcuts…' }).click();
  await page.getByRole('searchbox', { name: 'Search commands or keys' }).fill('nest');

  const typed = await page.evaluate('navigator.keyboard.getLayoutMap().then((map) => [...map])') as [string, string][];
  // Turned around, from a key's name to its place.
  const codes = new Map([...nameKeys(new Map(typed))].map(([code, name]) => [name, code]));
  const printed = printedSigns(new Map(typed));
  const lost: string[] = [];
  for (const { keys } of defaultBindings()) {
    // Reversed, the key comes first and the modifiers follow: "Ctrl+Shift+K" gives "K", then
    // "Shift" and "Ctrl".
    const [key, ...modifiers] = keys.split('+').reverse() as [string, ...string[]];
    // On "us", "K" is KeyK, the eighth in the row from 38, so 45. An arrow has no number there and
    // takes its system name; a key in neither table goes by its own name.
    const pressed = KEY_NUMBERS.get(codes.get(key) ?? '') ?? SYSTEM_NAMES[key] ?? key;
    await page.evaluate(() => document.querySelector<HTMLElement>('[aria-label^="Edit Nest"]')!.click());
    program.xdotool('key', [...modifiers.map((held) => held.toLowerCase()), pressed].join('+'));
    // A chord that never arrives gives null, so the loop goes on and the failure lists all that
    // were lost.
    const captured = await page.locator('li .mv-kbd').textContent({ timeout: 10_000 }).catch(() => null);
    // It is shown as it is printed on that keyboard.
    if (captured !== keys.slice(0, -key.length) + (printed.get(key) ?? key)) lost.push(`${keys}: ${captured}`);
  }
  expect(lost).toEqual([]);
});

test('a workspace of one\'s own is there after the next start, and keys choose workspaces', async () => {
  const program = await startProgram({ settings: { onboardingDone: true, mode: 'advanced' } });
  // Finds the tab only while it is selected, so waiting for it means waiting for the switch.
  const tab = (name: string) => program.page.getByRole('tab', { name, exact: true, selected: true });
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await tab('Editing').waitFor();
  program.xdotool('key', 'alt+shift+5');
  await tab('Color').waitFor();
  await program.page.getByRole('button', { name: 'Save Workspace' }).click();
  // The name has the focus and is selected.
  program.xdotool('type', 'Grading');
  program.xdotool('key', 'Return');
  await program.page.getByText('Saved the “Grading” workspace.').waitFor();
  await tab('Grading').waitFor();
  await program.quit();
  await program.start();
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await program.page.getByRole('tab', { name: 'Grading' }).click();
  await tab('Grading').waitFor();
});
