/*
 * Checks in a real browser that StopButton, drawn where a start button stood, ignores the second
 * press of a double-click but obeys a later single one.
 */
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Button, StopButton } from './index';
import { clearPage, show } from './testing';

afterEach(clearPage);

test('a double-click on what begins something leaves it at work, and a press of its own ends it', async () => {
  function Tool() {
    const [atWork, setAtWork] = useState(false);
    return atWork ? <StopButton onStop={() => setAtWork(false)} /> : <Button onClick={() => setAtWork(true)}>Analyse</Button>;
  }
  show(<Tool />);
  await page.getByRole('button', { name: 'Analyse' }).dblClick();
  // Had the second press counted, the tool would be idle again and the word would be Analyse.
  expect(document.querySelector('button')!.textContent).toBe('Stop');
  await page.getByRole('button').click();
  expect(document.querySelector('button')!.textContent).toBe('Analyse');
});
