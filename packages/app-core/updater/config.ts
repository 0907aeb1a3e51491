import { readFileSync } from 'node:fs';
import type { SignaturePolicy } from './authenticode';
import type { Channel } from './channels';
import { isChannel } from './channels';
import type { TrustedKey } from './trustedKeys';
import { trustedKeys } from './trustedKeys';

/** What the publisher sets in `update-config.json`. Nothing of it need be there, or have the right shape. */
export interface UpdateConfig {
  /** The product that releases must name. */
  product: string;
  /** With "{channel}" in it. */
  feedUrl?: string;
  publicKeys?: readonly { keyId: string; publicKey: string }[];
  defaultChannel?: Channel;
  authenticode?: Partial<SignaturePolicy>;
  /** From the start, or from a change of preferences, to the first automatic check. */
  checkDelayMs?: number;
  checkIntervalMs?: number;
  allowLoopbackHttp?: boolean;
}

/** What the updater goes by: the publisher's configuration once it is checked, with the usual values for what it leaves open. */
export interface UpdateSettings extends Required<Omit<UpdateConfig, 'publicKeys' | 'feedUrl'>>, Pick<UpdateConfig, 'feedUrl'> {
  authenticode: SignaturePolicy;
  keys: readonly TrustedKey[];
  /** Why the settings are invalid, else empty. */
  problem: string;
}

/** An absent file sets nothing. One that can't be read is an error, but no reason not to start. */
export function readUpdateConfig(file: string, product: string): UpdateConfig | Error {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    return { product };
  }
  try {
    return { ...JSON.parse(text) as object, product };
  } catch (error) {
    return error as Error;
  }
}

const SIX_HOURS_MS = 6 * 3600 * 1000;
const SHORTEST_INTERVAL_MS = 60_000;
/** Timers fire at once when they are set for longer. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most));

function keysIn(list: unknown): Pick<UpdateSettings, 'keys' | 'problem'> {
  try {
    return { keys: trustedKeys(list), problem: '' };
  } catch (error) {
    return { keys: [], problem: (error as Error).message };
  }
}

export function settingsIn(config: UpdateConfig | Error): UpdateSettings {
  if (config instanceof Error) return { ...settingsIn({ product: '' }), problem: config.message };
  const { product, feedUrl, publicKeys = [], defaultChannel, authenticode, checkDelayMs = 45_000, checkIntervalMs, allowLoopbackHttp } = config;
  return {
    product,
    feedUrl,
    ...keysIn(publicKeys),
    defaultChannel: isChannel(defaultChannel) ? defaultChannel : 'stable',
    authenticode: { required: authenticode?.required === true, publisher: authenticode?.publisher ?? null },
    checkDelayMs: between(0, Number(checkDelayMs) || 0, LONGEST_TIMER_MS),
    checkIntervalMs: between(SHORTEST_INTERVAL_MS, Number(checkIntervalMs) || SIX_HOURS_MS, LONGEST_TIMER_MS),
    allowLoopbackHttp: allowLoopbackHttp === true,
  };
}
