import { t } from '../i18n/translator';
import { fail } from './updateError';

/** Versions by the rules of Semantic Versioning 2.0.0. Build metadata never counts, and is dropped. */
export interface ParsedVersion {
  major: number;
  minor: number;
  patch: number;
  /** The identifiers of a pre-release, such as ["beta", "2"]. */
  pre: readonly string[];
}

const LONGEST_VERSION = 64;
/** At most nine digits, so that each number fits 32 bits. */
const NUMBER = String.raw`(0|[1-9]\d{0,8})`;
const PRE = String.raw`(?:0|[1-9]\d*|\d*[A-Za-z-][\dA-Za-z-]*)`;
const BUILD = String.raw`[\dA-Za-z-]+`;
const VERSION = new RegExp(String.raw`^${NUMBER}\.${NUMBER}\.${NUMBER}(?:-(${PRE}(?:\.${PRE})*))?(?:\+${BUILD}(?:\.${BUILD})*)?$`);

export function parseVersion(text: unknown): ParsedVersion | null {
  if (typeof text !== 'string' || text.length > LONGEST_VERSION) return null;
  const [, major, minor, patch, pre] = VERSION.exec(text) ?? [];
  return major === undefined ? null : { major: Number(major), minor: Number(minor), patch: Number(patch), pre: pre?.split('.') ?? [] };
}

type Order = -1 | 0 | 1;
const order = <Value extends number | string>(a: Value, b: Value): Order => (a < b ? -1 : a > b ? 1 : 0);

const isNumber = (identifier: string) => /^\d+$/.test(identifier);

/** Numbers come before words, and count by their value however long they are. */
function compareIdentifiers(a: string, b: string): Order {
  if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1;
  return isNumber(a) && a.length !== b.length ? order(a.length, b.length) : order(a, b);
}

function comparePreReleases(a: readonly string[], b: readonly string[]): Order {
  // A release follows its pre-releases.
  if (a.length === 0 || b.length === 0) return order(b.length, a.length);
  for (let index = 0; index < Math.min(a.length, b.length); index++) {
    const found = compareIdentifiers(a[index]!, b[index]!);
    if (found) return found;
  }
  return order(a.length, b.length);
}

/** Which version comes first: -1 for `a`, 1 for `b`, 0 for neither. */
export function compareVersions(a: string, b: string): Order {
  const [one, other] = [a, b].map((version) => parseVersion(version) ?? fail('invalid-version', t('Not a version: {version}', { version })));
  return order(one!.major, other!.major) || order(one!.minor, other!.minor) || order(one!.patch, other!.patch)
    || comparePreReleases(one!.pre, other!.pre);
}
