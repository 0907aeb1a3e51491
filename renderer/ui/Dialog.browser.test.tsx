import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Button, Dialog, SelectField, TextField } from './index';
import { clearPage, show } from './testing';

afterEach(clearPage);

const focused = () => document.activeElement?.textContent;

test('a dialog holds the focus and gives it back; Escape closes the topmost alone', async () => {
  function Page() {
    const [open, setOpen] = useState(0);
    return (
      <>
        <Button onClick={() => setOpen(1)}>Ask</Button>
        <Dialog
          open={open > 0} title="First" onClose={() => setOpen(0)}
          actions={<><Button>Cancel</Button><Button onClick={() => setOpen(2)}>More</Button><Button tabIndex={-1}>Unreached</Button></>}
        />
        <Dialog open={open > 1} title="Second" onClose={() => setOpen(1)} actions={<Button>Fine</Button>} />
      </>
    );
  }
  show(<Page />);
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  expect(focused()).toBe('Cancel');
  await userEvent.tab({ shift: true });
  expect(focused()).toBe('More');
  await userEvent.tab();
  expect(focused()).toBe('Cancel');
  await userEvent.keyboard('{Tab}{Enter}');
  expect(focused()).toBe('Fine');
  await userEvent.tab();
  expect(focused()).toBe('Fine');
  await userEvent.keyboard('{Escape}');
  expect(document.querySelectorAll('.mv-scrim')).toHaveLength(1);
  expect(focused()).toBe('More');
  await userEvent.keyboard('{Escape}');
  expect(document.querySelector('.mv-scrim')).toBeNull();
  expect(focused()).toBe('Ask');
});

test('a double-click on what opens a dialog leaves it open, and a press beside it closes it', async () => {
  function Page() {
    const [open, setOpen] = useState(false);
    return <><Button onClick={() => setOpen(true)}>Ask</Button><Dialog open={open} title="Question" onClose={() => setOpen(false)} /></>;
  }
  show(<Page />);
  await userEvent.dblClick(document.querySelector('button')!);
  expect(document.querySelector('.mv-dialog__title')?.textContent).toBe('Question');
  await userEvent.click(document.querySelector('.mv-scrim')!, { position: { x: 5, y: 5 } });
  expect(document.querySelector('.mv-scrim')).toBeNull();
});

test('a double-click on what closes a dialog is nothing to the page under it, which hears the next press again', async () => {
  const heard: string[] = [];
  function Page() {
    const [open, setOpen] = useState(true);
    return (
      <>
        <div
          id="page" style={{ position: 'fixed', inset: 0 }}
          onPointerDown={() => heard.push('press')} onClick={() => heard.push('click')} onDoubleClick={() => heard.push('double-click')}
        />
        <Dialog open={open} title="Question" onClose={() => setOpen(false)} actions={<Button onClick={() => setOpen(false)}>Fine</Button>} />
      </>
    );
  }
  show(<Page />);
  await userEvent.dblClick(document.querySelector('.mv-dialog button')!);
  expect(document.querySelector('.mv-scrim')).toBeNull();
  expect(heard).toEqual([]);
  await userEvent.click(document.querySelector('#page')!);
  expect(heard).toEqual(['press', 'click']);
});

test('a press soon after a key has closed a dialog counts, also where the button that was pressed in it can’t have the focus any more', async () => {
  const heard: string[] = [];
  function Page() {
    const [open, setOpen] = useState(true);
    const [isBusy, setBusy] = useState(false);
    return (
      <>
        <div id="page" style={{ position: 'fixed', inset: 0 }} onPointerDown={() => heard.push('press')} />
        <Dialog open={open} title="Question" onClose={() => setOpen(false)} actions={<Button disabled={isBusy} onClick={() => setBusy(true)}>Fine</Button>} />
      </>
    );
  }
  show(<Page />);
  let position = { x: 0, y: 0 };
  window.addEventListener('pointerdown', ({ clientX: x, clientY: y }) => { position = { x, y }; }, { capture: true, once: true });
  await userEvent.click(document.querySelector('.mv-dialog button')!);
  await expect.poll(focused).not.toBe('Fine');
  await userEvent.keyboard('{Escape}');
  await userEvent.click(document.querySelector('#page')!, { position });
  expect(heard).toEqual(['press']);
});

test('a list that opens a dialog leaves the focus there, and has it back afterwards', async () => {
  function Page() {
    const [open, setOpen] = useState(false);
    return (
      <>
        <SelectField label="Shape" options={[{ value: 'wide', label: 'Wide' }, { value: 'other', label: 'Other…' }]} value="wide" onChange={() => setOpen(true)} />
        <Dialog open={open} title="Shape" onClose={() => setOpen(false)}><TextField label="Width" /></Dialog>
      </>
    );
  }
  show(<Page />);
  const select = document.querySelector('select')!;
  const steps: Record<string, () => Promise<void>> = {
    mouse: async () => {
      await userEvent.click(select);
      await userEvent.click(document.querySelector('option:last-of-type')!);
    },
    keyboard: () => userEvent.keyboard('{Enter}{ArrowDown}{Enter}'),
  };
  for (const [by, choose] of Object.entries(steps)) {
    await choose();
    await userEvent.keyboard('1000');
    expect([by, document.querySelector('input')?.value, select.matches(':open')]).toEqual([by, '1000', false]);
    await userEvent.keyboard('{Escape}');
    expect([by, document.activeElement]).toEqual([by, select]);
  }
});

test('a hasty Enter finds the button that loses nothing', () => {
  const actions = <><Button>Discard</Button><Button data-safe>Recover</Button></>;
  show(<Dialog open title="Recover your work?" onClose={() => undefined} actions={actions} />);
  expect(focused()).toBe('Recover');
});
