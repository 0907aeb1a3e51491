/*
 * Checks the client of the helper from both sides. Most tests connect it to a pretended helper in
 * memory, which gets the requests as lines of JSON and writes raw text back, so that replies can
 * come broken, late or out of order. The last ones start real commands, to see how a failed start
 * is told.
 */
import { Duplex, PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { MessageError, sentFailure } from '../i18n/messageError';
import { catalogueOf, setLanguage } from '../i18n/translator';
import { HelperClient, HelperError } from './client';
import type { HelperRequest } from './messages';
import { startUserHelper } from './startHelper';

/** A client of a helper that hands all requests so far to `answer`, which writes what it likes. */
function connected(answer: (requests: HelperRequest[], helper: PassThrough) => void): HelperClient {
  const requests: HelperRequest[] = [];
  // One stream for each direction: the client writes into the first and reads from the second.
  const [toHelper, toClient] = [new PassThrough(), new PassThrough()];
  toHelper.setEncoding('utf8').on('data', (text: string) => {
    for (const line of text.split('\n').filter(Boolean)) requests.push(JSON.parse(line) as HelperRequest);
    answer(requests, toClient);
  });
  return new HelperClient(Duplex.from({ readable: toClient, writable: toHelper }));
}

test('replies find their calls, in any order and in any pieces', async () => {
  const caller = connected(([first, second], socket) => {
    // Nothing is answered until both requests are there, so that the second can be answered first.
    if (!second) return;
    expect([first, second].map((request) => Object.entries(request!).slice(0, 3))).toEqual([
      [['jsonrpc', '2.0'], ['id', 1], ['method', 'a']], [['jsonrpc', '2.0'], ['id', 2], ['method', 'b']],
    ]);
    // A line that isn't JSON, an empty one and a reply to an unknown id must not disturb what
    // follows. The last reply breaks off in the middle of a word and is completed 20 ms later.
    socket.write('no JSON\n\n{"id":99,"result":0}\n{"method":"news","params":{"n":1}}\n{"id":2,"result":"sec');
    setTimeout(() => socket.write('ond"}\n{"id":1,"result":"first"}\n'), 20);
  });
  const news: unknown[] = [];
  caller.on('notification', (...heard) => news.push(heard));
  expect(await Promise.all([caller.call('a'), caller.call('b')])).toEqual(['first', 'second']);
  expect(news).toEqual([['news', { n: 1 }]]);
});

// A code in the data goes before the message, unless the message names it already or the code is
// no text.
test.each([
  [{ code: 5, message: 'no disk', data: { code: 'ENOSPC' } }, 'ENOSPC: no disk'],
  [{ code: 5, message: 'ENOSPC on write', data: { code: 'ENOSPC' } }, 'ENOSPC on write'],
  [{ code: 5, message: 'odd', data: { code: 7 } }, 'odd'],
])('the error %o says "%s"', async (error, message) => {
  const caller = connected((_, socket) => socket.write(`${JSON.stringify({ id: 1, error })}\n`));
  await expect(caller.call('a')).rejects.toEqual(Object.assign(new HelperError(5, message)));
});

test('what the helper says is told in the language of the program', async () => {
  setLanguage('de', catalogueOf({ '{name} has no picture': 'In {name} ist kein Bild' }));
  const { message, values } = sentFailure(new MessageError('{name} has no picture', { name: 'a.wav' }));
  // The message travels untranslated with its values beside it, so the receiving side can look it
  // up in its own language.
  const caller = connected((_, socket) => socket.write(`${JSON.stringify({ id: 1, error: { code: 1, message, data: { values } } })}\n`));
  await expect(caller.call('a')).rejects.toThrow('In a.wav ist kein Bild');
  // The language holds for the whole module, and later tests expect English messages.
  setLanguage('en', catalogueOf({}));
});

test('a lost connection fails the calls that wait, and those after it', async () => {
  const caller = connected((_, socket) => socket.destroy());
  // Listens before the call, since the connection may close before the call has failed.
  const closed = new Promise<void>((resolve) => { caller.once('close', resolve); });
  // A call that was under way gets -2, one made after the loss gets -1.
  await expect(caller.call('a')).rejects.toMatchObject({ code: -2, message: 'helper closed the connection' });
  await closed;
  await expect(caller.call('b')).rejects.toMatchObject({ code: -1, message: 'not connected' });
});

test('a helper that does not start says why', async () => {
  await expect(startUserHelper('/no/movri-helper', {}))
    .rejects.toMatchObject({ code: -2, message: 'MOVRI-APP-1002: the helper could not start (ENOENT)' });
  // This command does start, but ends at once with code 1.
  await expect(startUserHelper('/bin/false', {})).rejects.toMatchObject({ code: -2, message: expect.stringContaining('exit code 1') as string });
});

test('a helper that says nothing is given up', async () => {
  // `yes` runs on and prints lines of `y`, none of which is a reply.
  await expect(startUserHelper('yes', process.env, [], 50)).rejects.toEqual(new HelperError(-1, 'helper not reachable: it does not answer'));
});
