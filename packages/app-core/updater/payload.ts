/*
 * Checks the unknown content of an update manifest and stops at the first broken rule by throwing
 * through `fail`. `checkPayload` goes through the fields of the release and hands each platform
 * entry to `checkAsset`. Nothing is copied or changed, so the caller goes on with the same object
 * under a narrower type. Whether the release suits a given installation is not decided here.
 */
import { isRecord } from '../helper/messages';
import { t } from '../i18n/translator';
import { checkDownloadUrl } from './addresses';
import type { Channel } from './channels';
import { isChannel } from './channels';
import { fail } from './updateError';
import { parseVersion } from './version';

/** The installer for one kind of computer. */
export interface InstallerAsset {
  url: string;
  /** Bytes. */
  size: number;
  /** 64 lowercase hexadecimal digits. */
  sha256: string;
  file?: string;
}

/** What a signed manifest says of a release. */
export interface ManifestPayload {
  product: string;
  version: string;
  channel: Channel;
  /** UTC, such as "2026-03-01T12:00:00Z". */
  releaseDate: string;
  /** The oldest installed version that may take this release directly. */
  minimumVersion: string | null;
  notes: string;
  /** By names such as "win32-x64". */
  platforms: Readonly<Record<string, InstallerAsset>>;
}

const MAX_NOTES = 8000;
const MAX_INSTALLER_BYTES = 1024 ** 3;

/**
 * The type is tested first because `test` turns its argument into a string: the array ['abc']
 * would pass as 'abc'.
 */
const matches = (value: unknown, pattern: RegExp): value is string => typeof value === 'string' && pattern.test(value);

export const isSha256 = (value: unknown): value is string => matches(value, /^[\da-f]{64}$/);

function isDate(value: unknown): boolean {
  // The fixed widths put the date and time, to the second, in the first 19 characters. The
  // comparison below stops there because `toISOString` writes three decimals: "00.5Z" comes back
  // as "00.500Z".
  if (!matches(value, /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d{1,3})?Z$/)) return false;
  const date = new Date(value);
  // 30 February would be read as 2 March.
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(value.slice(0, 19));
}

function checkAsset(name: string, asset: unknown): void {
  // One unknown name refuses the whole manifest, even if the entry for this computer is in order.
  if (!/^win32-(x64|arm64)$/.test(name)) fail('bad-manifest', t('Unknown platform {name}.', { name }));
  if (!isRecord(asset)) fail('bad-manifest', t('No installer for {name}.', { name }));
  const { url, size, sha256, file } = asset;
  // Plain http to this computer passes here, whatever the installation allows; `evaluateRelease`
  // decides on that.
  checkDownloadUrl(url, true);
  if (!Number.isInteger(size) || Number(size) < 1 || Number(size) > MAX_INSTALLER_BYTES) fail('bad-manifest', t('The installer size is invalid.'));
  if (!isSha256(sha256)) fail('bad-manifest', t('The installer SHA-256 is invalid.'));
  // No slash or backslash can pass, so the name cannot lead into another folder.
  if (file !== undefined && !matches(file, /^[\w.-]{1,128}\.exe$/)) fail('bad-manifest', t('The installer file name is invalid.'));
}

/** Refuses a release whose description breaks a rule. */
export function checkPayload(payload: unknown): asserts payload is ManifestPayload {
  if (!isRecord(payload)) fail('bad-manifest', t('The update manifest is not an object.'));
  const { product, version, channel, releaseDate, minimumVersion, notes, platforms } = payload;
  if (!matches(product, /^[a-z][a-z\d-]{0,31}$/)) fail('bad-manifest', t('The update manifest names no valid product.'));
  if (!parseVersion(version)) fail('bad-manifest', t('The update manifest has no valid version.'));
  if (!isChannel(channel)) fail('bad-manifest', t('The update manifest names an unknown channel.'));
  if (!isDate(releaseDate)) fail('bad-manifest', t('The update manifest has no valid release date.'));
  // Null must be written out: a missing field is undefined and goes to `parseVersion`.
  if (minimumVersion !== null && !parseVersion(minimumVersion)) fail('bad-manifest', t('The update manifest has an invalid minimum version.'));
  if (typeof notes !== 'string' || notes.length > MAX_NOTES) fail('bad-manifest', t('The release notes are missing or too long.'));
  if (!isRecord(platforms) || Object.keys(platforms).length === 0) fail('bad-manifest', t('The update manifest lists no installer.'));
  for (const [name, asset] of Object.entries(platforms)) checkAsset(name, asset);
}
