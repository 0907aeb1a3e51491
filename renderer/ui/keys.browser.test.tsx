/*
 * Settles who gets a key: the control in focus, a dialog, a drag or the application. Before each
 * test a listener for 'application' is registered that writes down the keys it hears, so `heard`
 * shows what was let through, and a missing key was kept or dropped on the way. Many tests let
 * their controls write commits into the same list, which also proves the order of the two. Some
 * replace the listener by one of their own, to refuse keys or ask for repeats.
 */
import { useState } from 'react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button, Callout, Dialog, ListBox, NumberField, SearchField, SelectField, Slider, TextField, useDrag } from './index';
import { isFocusReturning } from './focus';
import { takeKeys } from './keys';
import { clearPage, comeForward, mouse, pointOn, show } from './testing';

/**
 * Ends the listener registered last. A test that wants another one calls this first and stores the
 * new one here, so that the cleanup ends the right one.
 */
let stopListening: () => void;
let heard: string[];

beforeEach(async () => {
  await page.viewport(1280, 720);
  heard = [];
  stopListening = takeKeys('application', (event) => {
    heard.push(event.key);
    // Says that the key was used. Tests that need a key to go on to the control register a
    // listener that answers false.
    return true;
  });
});
afterEach(() => {
  stopListening();
  clearPage();
});

const none = () => undefined;

// Each row has a control, the keys pressed once Tab has reached it, and what the application
// hears. Ctrl itself is in none of the lists, as a modifier alone isn't reported. In the third row
// the first Escape leaves the field and isn't heard; "s" and the second Escape then are. "Scale 2"
// before the space shows that Enter commits at once.
test.each([
  ['a text field keeps what is typed and edited', <TextField key="f" label="Name" />, 's{ArrowLeft}{Home}{Control>}z{/Control}', []],
  ['a text field in which nobody typed leaves undo', <TextField key="f" label="Name" defaultValue="Sun" />, '{Control>}a{/Control}{Control>}z{/Control}', ['z']],
  ['Escape leaves a text field', <TextField key="f" label="Name" />, 'a{Escape}s{Escape}', ['s', 'Escape']],
  ['Enter ends a line of text', <TextField key="f" label="Name" />, 'a{Enter} s', [' ', 's']],
  ['a search goes on after Enter', <SearchField key="f" label="Name" />, 'a{Enter}s', []],
  ['a text field leaves commands', <TextField key="f" label="Name" />, '{Control>}s{/Control}{F1}', ['s', 'F1']],
  ['a number keeps undo while it is typed', <NumberField key="f" label="Scale" value={1} onCommit={none} />, '2{Control>}z{/Control}', []],
  ['Enter ends a number', <NumberField key="f" label="Scale" value={1} onCommit={(value) => heard.push(`Scale ${value}`)} />, '2{Enter} s', ['Scale 2', ' ', 's']],
  ['Escape leaves a number', <NumberField key="f" label="Scale" value={1} onCommit={(value) => heard.push(`Scale ${value}`)} />, '2{Escape}s', ['s']],
  ['a slider keeps its arrows alone', <Slider key="f" label="Volume" value={1} min={0} max={9} onCommit={none} />, '{ArrowLeft} s', [' ', 's']],
  ['a select keeps letters', <SelectField key="f" label="Quality" options={[{ value: '1', label: 'Full' }]} />, 'f{ArrowDown}{Escape}', []],
  ['a button reached by keyboard keeps Space and Enter', <Button key="f">Split</Button>, ' {Enter}{ArrowLeft}', ['ArrowLeft']],
])('%s', async (_, control, keys, application) => {
  show(control);
  await userEvent.tab();
  await userEvent.keyboard(keys);
  expect(heard).toEqual(application);
});

test('Down leads from a search to what it found, and Enter opens that', async () => {
  // Opening writes into the list that also takes the application's keys, so a lone "Blur" proves
  // as well that the letters, Down and Enter stayed with the controls.
  show(<section><SearchField label="Search" /><ListBox label="Found" items={['Blur']} keyOf={String} onOpen={(name) => heard.push(name)}>{String}</ListBox></section>);
  await userEvent.tab();
  await userEvent.keyboard('bl{ArrowDown}{Enter}');
  expect(heard).toEqual(['Blur']);
});

test('a field keeps its text editing on a keyboard without Latin letters', async () => {
  show(<TextField label="Name" />);
  await userEvent.tab();
  // Something has to be typed first, since a field in which nobody typed leaves undo to the
  // application.
  await userEvent.keyboard('a');
  // Letter and place on the keyboard differ here. Undo, cut and paste have to be recognised by the
  // place, while the key at `KeyS` is no text editing and passes, reported by its own letter.
  for (const [key, code] of [['я', 'KeyZ'], ['ч', 'KeyX'], ['м', 'KeyV'], ['ы', 'KeyS']] as const) {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, code, ctrlKey: true, bubbles: true }));
  }
  expect(heard).toEqual(['ы']);
});

test('a press that ends a composition is the text\'s', async () => {
  show(<TextField label="Name" />);
  await userEvent.tab();
  const field = document.activeElement!;
  // While text is being composed, Enter and Escape accept or drop the suggestion. Here they must
  // neither end the field nor reach the application.
  for (const key of ['Enter', 'Escape']) field.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true, bubbles: true }));
  expect([document.activeElement, heard]).toEqual([field, []]);
});

test('who looked something up in another window takes back what they typed before', async () => {
  show(<TextField label="Name" />);
  await userEvent.tab();
  await userEvent.keyboard('Sun');
  // The window's return focuses the field again. That must not count as a fresh start, or Ctrl+Z
  // would go to the application as in a field in which nobody typed.
  comeForward();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect([heard, document.querySelector('input')!.value]).toEqual([[], '']);
});

test('a number that was typed is entered before a command hears its key, and only once where that takes the focus away', async () => {
  // Takes the focus away as a command might, and then passes the key on. Leaving the field commits
  // too, so a number already entered for the key could be entered a second time.
  const stop = takeKeys('panel', ({ target }) => {
    (target as HTMLElement).blur();
    return false;
  });
  show(<NumberField label="Scale" value={1} onCommit={(value) => heard.push(`Scale ${value}`)} />);
  await userEvent.tab();
  await userEvent.keyboard('25{Control>}s{/Control}');
  expect(heard).toEqual(['Scale 25', 's']);
  stop();
});

test('a control gets the focus back as the window comes forward, and anew on every other way', async () => {
  // Asks during the focus event, the only moment at which the answer says how this focus came
  // about.
  const tell = () => heard.push(isFocusReturning() ? 'back' : 'anew');
  show(<><Button onFocus={tell}>Split</Button><Button onFocus={tell}>Crop</Button></>);
  await userEvent.tab();
  comeForward();
  // The window has come forward before anybody presses a key there.
  await expect.poll(isFocusReturning).toBe(false);
  await userEvent.tab();
  // Now nobody has the focus, so the window's return brings no focus event to a button. The mark
  // has to be lifted all the same, or the next Shift+Tab would count as "back".
  (document.activeElement as HTMLElement).blur();
  comeForward();
  await expect.poll(isFocusReturning).toBe(false);
  await userEvent.tab({ shift: true });
  expect(heard).toEqual(['anew', 'back', 'anew', 'anew']);
});

test.each([['slider', Slider], ['number', NumberField]])('a %s in the hand lets no key through but Space, which plays, and commands', async (_, Value) => {
  // Stands for a panel that acts on Delete. Where the button keeps the focus during the press, its
  // handler must not hear the key either, so "closed" may not appear.
  const close = ({ key }: { key: string }) => { if (key === 'Delete') heard.push('closed'); };
  show(<><Button autoFocus onKeyDown={close}>Tab</Button><Value label="Volume" value={5} min={0} max={9} onCommit={none} /></>);
  const point = pointOn(document.querySelector('input'));
  await mouse('mousePressed', point);
  await userEvent.keyboard('d{Delete} {Control>}s{/Control}');
  await mouse('mouseReleased', point);
  expect(heard).toEqual([' ', 's']);
});

/** Something of a picture that the hand moves. */
function Handle({ isLook }: { isLook?: boolean }) {
  // The handlers do nothing, as only the keys matter here. The press alone starts the drag; the
  // pointer needn't move.
  const follow = useDrag();
  return <p onPointerDown={(event) => follow(event, { onMove: none, onEnd: none, isLook })}>Corner</p>;
}

// The same four keys for both kinds of drag: `isLook` alone decides whether "d" and Delete get
// through.
test.each([
  ['changes something, only Space and commands', false, [' ', 's']],
  ['looks for a place to cut, all keys', true, ['d', 'Delete', ' ', 's']],
])('while a drag %s are heard', async (_, isLook, keys) => {
  show(<Handle isLook={isLook} />);
  const point = pointOn(document.querySelector('p'));
  await mouse('mousePressed', point);
  await userEvent.keyboard('d{Delete} {Control>}s{/Control}');
  await mouse('mouseReleased', point);
  expect(heard).toEqual(keys);
});

/**
 * Writes down when it is asked to close, so that an Escape that slips past a control to the dialog
 * shows up in `heard`.
 */
const inDialog = (value: ReactNode) => <Dialog open title="Speed" onClose={() => heard.push('closed')}>{value}</Dialog>;

test('in a dialog, a number keeps the focus after Enter', async () => {
  show(inDialog(<NumberField label="Scale" value={1} onCommit={(value) => heard.push(`Scale ${value}`)} />));
  // The dialog has put the focus on its first control by itself; nobody pressed Tab.
  expect(document.activeElement).toBe(document.querySelector('input'));
  // Nobody takes the commit over, so the value stays 1 and Up arrives at 2 again. The second
  // "Scale 2" is therefore the arrow's and shows that the field still had the focus after Enter.
  await userEvent.keyboard('2{Enter}{ArrowUp}');
  expect(heard).toEqual(['Scale 2', 'Scale 2']);
});

test.each([['on a screen', (value: ReactNode) => value], ['in a dialog', inDialog]])('Escape drops the movement of a slider %s, and nothing else hears it', async (_, within) => {
  show(within(<Slider label="Volume" value={5} min={0} max={9} onCommit={(value) => heard.push(`Volume ${value}`)} />));
  const point = pointOn(document.querySelector('input'), 0.9);
  await mouse('mousePressed', point);
  // Comes before the button is let go. The release that follows must not commit what Escape has
  // dropped.
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', point);
  expect(heard).toEqual([]);
});

test.each([
  ['beside a text that has the focus', (value: ReactNode) => value],
  ['in a dialog', inDialog],
])('Escape drops the movement of a number %s, and nothing else hears it', async (_, within) => {
  show(within(<><TextField label="Name" autoFocus /><NumberField label="Scale" value={5} min={0} max={9} onCommit={(value) => heard.push(`Scale ${value}`)} /></>));
  const name = document.querySelector('input');
  // The text field has the focus before the drag and has to keep it: Escape belongs to the
  // movement, though it would otherwise leave the text.
  expect(document.activeElement).toBe(name);
  const { x, y } = pointOn(document.querySelector('[role="spinbutton"]'));
  await mouse('mousePressed', { x, y });
  // The 20 pixels make it a movement and not a mere click on the number.
  await mouse('mouseMoved', { x: x + 20, y });
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', { x, y });
  expect([heard, document.activeElement]).toEqual([[], name]);
});

test('Space after a click on a tool is the application\'s', async () => {
  let presses = 0;
  show(<Button onClick={() => { presses++; }}>Split</Button>);
  // The click leaves the focus on the button, where the browser would take Space for another
  // press. The count of 1 shows that it doesn't.
  await userEvent.click(document.querySelector('button')!);
  await userEvent.keyboard(' ');
  expect([heard, presses]).toEqual([[' '], 1]);
});

test('a letter, sign or Delete that is held down acts once, also with Ctrl, and isn\'t typed into what it opened; arrows repeat, and what a screen wants again', async () => {
  stopListening();
  const open = () => document.querySelector('input')!.focus();
  // "t" opens a field in the middle of a press, "=" asks to be heard again while it is held, and
  // everything else is simply used.
  stopListening = takeKeys('application', ({ key }) => {
    heard.push(key);
    if (key === 't') open();
    return key === '=' ? 'again' : true;
  });
  show(<TextField label="Name" />);
  // `{t>3/}` is a key held for three `keydown` events and then let go. Of "v" only the first
  // counts, of "=" both, with and without Ctrl. The repeats of "t" fall into the field that the
  // first one focused, and have to leave it empty.
  await userEvent.keyboard('{ArrowLeft>2/}{=>2/}{ >3/}{.>3/}{Delete>3/}{Control>}{v>3/}{=>2/}{/Control}{t>3/}');
  expect([heard, document.querySelector('input')!.value]).toEqual([['ArrowLeft', 'ArrowLeft', '=', '=', ' ', '.', 'Delete', 'v', '=', '=', 't'], '']);
  // A fresh press, in contrast, is typed.
  await userEvent.keyboard('t');
  expect(document.querySelector('input')!.value).toBe('t');
});

test('who types and then presses or walks elsewhere is heard there at once', async () => {
  show(<><TextField label="Name" /><Button>Split</Button></>);
  // Clicks into the field before it types, so the second round starts there again after the button
  // had the focus.
  const type = () => userEvent.type(page.getByRole('textbox'), 'Sun');
  await type();
  await userEvent.click(page.getByRole('button'));
  await userEvent.keyboard('s');
  await type();
  await userEvent.keyboard('{Tab}s');
  expect(heard).toEqual(['s', 's']);
});

// The first Enter closes the dialog, which gives the focus back to "Export". The rest of that
// press, or its repeats in the second case, must not press the button: `opened` stays 1.
test.each(['{Enter}', '{Enter>5/}'])('%s ends a dialog, and doesn\'t open it again by the button that has the focus then', async (keys) => {
  let opened = 0;
  const Asking = () => {
    const [open, setOpen] = useState(false);
    return (
      <>
        <Button onClick={() => { opened++; setOpen(true); }}>Export</Button>
        {open && <Dialog open title="Export" onClose={none}><TextField label="Name" onKeyDown={({ key }) => { if (key === 'Enter') setOpen(false); }} /></Dialog>}
      </>
    );
  };
  show(<Asking />);
  await userEvent.click(page.getByRole('button', { name: 'Export' }));
  await userEvent.click(page.getByRole('textbox'));
  await userEvent.keyboard(keys);
  expect([opened, document.querySelector('[role="dialog"]'), document.activeElement?.textContent]).toEqual([1, null, 'Export']);
});

test.each([
  ['nothing', null],
  ['a question', <Dialog key="d" open title="Save" onClose={none} actions={<Button onClick={() => heard.push('answered')}>Save as</Button>} />],
])('who types on while %s takes their text\'s place does nothing there', async (_, other) => {
  const Interrupted = () => {
    const [typed, type] = useState('');
    // The third letter removes the field in the middle of the typing. "Sun" gets in, and what
    // follows meets either an empty page or a dialog with a button.
    return typed.length < 3 ? <TextField label="Name" value={typed} onChange={({ target }) => type(target.value)} /> : other;
  };
  show(<Interrupted />);
  await userEvent.tab();
  // The space and Enter would press "Save as" if they counted there, and the letters would be
  // commands of the application.
  await userEvent.keyboard('Sun set{Backspace}{Enter}');
  expect(heard).toEqual([]);
  // Keys mustn't stay ignored for good. A click answers the question; without one, Ctrl+S is heard
  // at once, and the plain "s" after it too.
  if (other) await userEvent.click(page.getByRole('button', { name: 'Save as' }));
  else await userEvent.keyboard('{Control>}s{/Control}s');
  expect(heard).toEqual(other ? ['answered'] : ['s', 's']);
});

test('after the mouse a control lets go of the screen\'s keys, and a list of letters too', async () => {
  const chosen: string[] = [];
  stopListening();
  // Uses Left only and refuses the rest, which the control may then have. `push` answers the new
  // length, so the comparison is true for each Left.
  stopListening = takeKeys('application', ({ key }) => key === 'ArrowLeft' && heard.push(key) > 0);
  show(
    <>
      <Slider label="Volume" value={5} min={0} max={9} onCommit={(value) => chosen.push(`volume ${value}`)} />
      <SelectField label="Font" options={['Anton', 'Lora'].map((value) => ({ value, label: value }))} value="Anton" onChange={({ target }) => chosen.push(target.value)} />
    </>,
  );
  const press = async (selector: string, ...keys: string[]) => {
    for (const key of keys) {
      await userEvent.click(document.querySelector(selector)!);
      await userEvent.keyboard(key);
    }
  };
  // After a click, Left goes to the application. It refuses Up, so the slider moves from 5 to 6.
  await press('input', '{ArrowLeft}', '{ArrowUp}');
  expect([heard, chosen]).toEqual([['ArrowLeft'], ['volume 6']]);
  // Escape closes the list that the click opened. "l" would choose "Lora" if the select still had
  // its letters, but nothing is chosen.
  await press('select', '{Escape}l{ArrowLeft}');
  expect([heard, chosen]).toEqual([['ArrowLeft', 'ArrowLeft'], ['volume 6']]);
  // Reached by keyboard, the slider has its arrows again: Left moves it and isn't heard. The value
  // given is still 5, so it arrives at 4.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{ArrowLeft}');
  expect(chosen).toEqual(['volume 6', 'volume 4']);
});

test('whoever has dropped something goes on with the screen\'s keys, also while the mouse rests there', async () => {
  // The wrapper cancels the keys that it hears, as a list that walks by arrows might. The
  // application has to get its key nevertheless.
  show(
    <div tabIndex={0} onKeyDown={(event) => event.preventDefault()}>
      <b draggable onDragStart={({ dataTransfer }) => dataTransfer.setData('text/plain', 'Blur')}>Blur</b>
      <p onDragOver={(event) => event.preventDefault()}>Clip</p>
    </div>,
  );
  await userEvent.dragAndDrop(page.getByText('Blur'), page.getByText('Clip'));
  // What moves under the mouse makes the browser look what that is on. It has never heard that the button was let go.
  await expect.poll(() => {
    // A new margin each time shifts the layout, which makes the browser look again at what lies
    // under the mouse.
    document.querySelector('p')!.style.marginTop = `${Math.random() * 50}px`;
    // Waits for the awkward state itself: the wrapper has the focus and still counts as pressed,
    // though the drag is over.
    return document.activeElement?.matches('[tabindex]:active');
  }).toBe(true);
  await userEvent.keyboard('{Home}');
  expect(heard).toEqual(['Home']);
});

test('nothing below an open dialog hears a key', async () => {
  show(<Dialog open title="Export" onClose={none} actions={<Button>Cancel</Button>} />);
  // Neither a letter nor a command gets through, and Escape goes to the dialog, which stays open
  // because its `onClose` does nothing.
  await userEvent.keyboard('s{Delete}{Control>}s{/Control}{Escape}');
  expect(heard).toEqual([]);
});

test('a card that points something out lets keys pass, but no press climb to what drew it', async () => {
  let presses = 0;
  // In React a click climbs along the components, even out of a portal, so the card has to stop it
  // or the `div` would count a press.
  show(<div onClick={() => { presses++; }}><Callout label="Tour" x={8} y={8}><Button autoFocus>Next</Button></Callout></div>);
  await userEvent.click(page.getByRole('button', { name: 'Next' }));
  await userEvent.keyboard('{Escape}');
  expect([heard, presses]).toEqual([['Escape'], 0]);
});

test('Escape closes the open list of a select before the dialog around it', async () => {
  let asked = 0;
  show(
    <Dialog open title="Export" onClose={() => { asked++; }}>
      <SelectField label="Size" options={[{ value: '1', label: '720' }, { value: '2', label: '1080' }]} />
    </Dialog>,
  );
  const select = document.querySelector('select')!;
  await userEvent.click(select);
  // Makes sure the list is really open. Otherwise the first Escape would rightly go to the dialog,
  // and the test would fail for another reason.
  expect(select.matches(':open')).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect([select.matches(':open'), asked]).toEqual([false, 0]);
  // With the list closed, the same key is the dialog's. It only counts the request and stays open.
  await userEvent.keyboard('{Escape}');
  expect(asked).toBe(1);
});
