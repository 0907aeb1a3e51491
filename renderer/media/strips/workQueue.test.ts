/*
 * Checks in which order the queue begins work, what it keeps and what it lets go. Each test has a
 * queue of its own, with strings as results and their length as bytes, so a few letters fill the
 * room. Work begins in a microtask after `ask`, never within it: wishes made without an `await`
 * between them belong to one moment, and `await Promise.resolve()` is enough to end it.
 */
import { expect, test } from 'vitest';
import { WorkQueue } from './workQueue';

test('the newest wishes come first, those of one moment in their order', async () => {
  const queue = new WorkQueue<string>(1, { bytes: 100, sizeOf: ({ length }) => length });
  const begun: string[] = [];
  const ask = (...names: string[]) => names.map((name) => queue.ask(name, () => { begun.push(name); return Promise.resolve(name); }).value);
  queue.rest(1);
  const opened = ask('library', 'first clip', 'last clip');
  // The three asks have each left a microtask, and these count the moment from 0 to 3 before the
  // test goes on. The next two wishes are therefore newer, while the rest still holds back all
  // five.
  await Promise.resolve();
  await Promise.all([...opened, ...ask('scrolled to', 'beside it')]);
  expect(begun).toEqual(['scrolled to', 'beside it', 'library', 'first clip', 'last clip']);
});

test('each thing is made once, failures are tried anew, and what nobody wants is left out', async () => {
  const queue = new WorkQueue<string>(1, { bytes: 100, sizeOf: ({ length }) => length });
  const made: string[] = [];
  const ask = (name: string) => queue.ask(name, async () => {
    made.push(name);
    if (name === 'broken') throw new Error('no');
    return name.toUpperCase();
  });
  // Asking for what still waits moves it to the end: `a` goes behind `broken`, and further down
  // `b` goes behind `a`, hence the order in `made`. Both are then wanted twice, so one drop leaves
  // them in, while `c` was wanted once and goes.
  const [first, second, third, again] = [ask('a'), ask('b'), ask('broken'), ask('a')];
  const unwanted = ask('c');
  unwanted.drop();
  ask('b').drop();
  again.drop();
  expect(await Promise.all([first.value, second.value, third.value])).toEqual(['A', 'B', null]);
  expect(made).toEqual(['broken', 'a', 'b']);
  expect(await ask('c').value).toBe('C');
  expect(await ask('a').value).toBe('A');
  // Only `c` was added to the three; `a` came from what is kept.
  expect(made.length).toBe(4);
  // A drive may have come back.
  await ask('broken').value;
  expect(made.at(-1)).toBe('broken');
});

test('what was asked for longest ago goes once there is no more room, and is made anew', async () => {
  const queue = new WorkQueue<string>(1, { bytes: 5, sizeOf: ({ length }) => length });
  const ask = (name: string) => queue.ask(name, () => Promise.resolve(name)).value;
  await ask('aa');
  await ask('bb');
  // Looking counts as asking, so `aa` is now newer than `bb`. With `cc` there are 6 bytes in a
  // room for 5; `bb` goes, and 4 remain.
  expect([queue.known('aa'), queue.known('new')]).toEqual(['aa', undefined]);
  await ask('cc');
  expect([queue.known('aa'), queue.known('bb'), queue.known('cc')]).toEqual(['aa', undefined, 'cc']);
  expect(await ask('bb')).toBe('bb');
});

test('what is forgotten is made anew, also while it is being made, whoever lets go of the old one', async () => {
  const queue = new WorkQueue<string>(1, { bytes: 100, sizeOf: ({ length }) => length });
  let finish: (made: string) => void = () => undefined;
  const old = queue.ask('a', () => new Promise((resolve) => { finish = resolve; }));
  // Lets the work begin, which sets `finish`. Work that still waits would be left alone by
  // `clear`.
  await Promise.resolve();
  queue.clear();
  const fresh = queue.ask('a', () => Promise.resolve('new'));
  // Another job now waits under `a`, so this drop doesn't take the new wish away.
  old.drop();
  // The old result still reaches whoever holds its promise but isn't kept, and its end frees the
  // only place for the new work.
  finish('old');
  expect([await old.value, await fresh.value, queue.known('a')]).toEqual(['old', 'new', 'new']);
});

test('a queue that rests begins its work later, all that may run at once', async () => {
  const queue = new WorkQueue<string>(2, { bytes: 100, sizeOf: ({ length }) => length });
  const begun: string[] = [];
  const ask = (name: string) => queue.ask(name, () => { begun.push(name); return new Promise(() => undefined); });
  queue.rest(1);
  // Takes the place of the first rest, so nothing begins after 1 ms.
  queue.rest(30);
  for (const name of ['a', 'b', 'c']) ask(name);
  await new Promise((wait) => { setTimeout(wait, 10); });
  expect(begun).toEqual([]);
  // Neither work ever ends, so `c` goes on waiting for one of the two places.
  await expect.poll(() => begun).toEqual(['a', 'b']);
});
