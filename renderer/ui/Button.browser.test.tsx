import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Button } from './index';
import { clearPage, show } from './testing';

afterEach(clearPage);

test('where two buttons take turns, a double-click means only the first of them', async () => {
  function Tool() {
    const [atWork, setAtWork] = useState(false);
    return <Button once onClick={() => setAtWork(!atWork)}>{atWork ? 'Stop' : 'Analyse'}</Button>;
  }
  show(<Tool />);
  for (const next of ['Stop', 'Analyse']) {
    await page.getByRole('button').dblClick();
    expect(document.querySelector('button')!.textContent).toBe(next);
  }
});
