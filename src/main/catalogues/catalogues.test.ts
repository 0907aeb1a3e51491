/*
 * Formats each catalogue's translations with both the app's own I18n and intl-messageformat, and
 * gathers the messages whose texts differ.
 */
import { IntlMessageFormat } from 'intl-messageformat';
import { expect, test } from 'vitest';
import { I18n } from '../../../packages/app-core/i18n/translator';
import { CATALOGUES } from '.';

const COUNTS = [0, 1, 2, 1000];
/** The names of a message's arguments, and of those that plural cases count. */
const argumentsOf = (message: string) => ({
  counted: [...message.matchAll(/\{\s*(\w+)\s*,\s*plural/g)].map(([, name]) => name!),
  said: [...message.matchAll(/\{\s*(\w+)\s*\}/g)].map(([, name]) => name!),
});

test.each([...CATALOGUES])('%s reads the same to another program, for every count', async (language, load) => {
  const own = new I18n(language, new Map());
  const different: string[] = [];
  for (const [message, translation] of Object.entries(await load())) {
    const { counted, said } = argumentsOf(translation);
    const other = new IntlMessageFormat(translation, language, undefined, { ignoreTag: true });
    // A message without plurals reads the same for any count, so one round is enough.
    for (const count of counted.length > 0 ? COUNTS : [0]) {
      // Counts are spread last: a name that stands both in a plural and alone, as {n}, gets the
      // number and not its placeholder text.
      const values = { ...Object.fromEntries(said.map((name) => [name, `<${name}>`])), ...Object.fromEntries(counted.map((name) => [name, count])) };
      if (other.format(values) !== own.format(translation, values)) different.push(`${message} with ${count}`);
    }
  }
  expect(different).toEqual([]);
});
