import { t } from '../i18n/translator';
import { isChannel } from './channels';
import { fail } from './updateError';

const LONGEST_ADDRESS = 2048;
const THIS_COMPUTER: ReadonlySet<string> = new Set(['127.0.0.1', '[::1]', 'localhost']);

function parse(text: unknown): URL {
  try {
    return new URL(text as string);
  } catch {
    return fail('bad-url', t('The update address is not a valid URL.'));
  }
}

/**
 * Whatever the updater asks for passes here first: feeds, installers, and where a server sends it instead. Plain http is
 * only ever allowed to servers on this computer.
 */
export function checkDownloadUrl(text: unknown, allowLoopbackHttp = false): URL {
  const url = parse(text);
  if (typeof text !== 'string' || text.length > LONGEST_ADDRESS || url.username || url.password) {
    fail('bad-url', t('The update address is not allowed.'));
  }
  const isAllowed = url.protocol === 'https:' || (allowLoopbackHttp && url.protocol === 'http:' && THIS_COMPUTER.has(url.hostname));
  return isAllowed ? url : fail('bad-url', t('Updates are only downloaded over https.'));
}

/** Where the releases of a channel are announced. */
export function feedUrl(template: unknown, channel: string): string {
  if (typeof template !== 'string' || !template.includes('{channel}')) {
    fail('bad-config', t('The update feed address must contain {channel}.'));
  }
  if (!isChannel(channel)) fail('bad-channel', t('Unknown update channel {channel}.', { channel }));
  return template.replaceAll('{channel}', channel);
}
