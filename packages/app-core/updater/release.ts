/*
 * Decides what a release means for one installation, and picks the best of several such decisions.
 * `evaluateRelease` takes the form of the payload for granted; it returns a decision or throws an
 * `UpdateError`, so a refusal cannot be mistaken for 'current'. `pickRelease` compares the
 * decisions that came back and repeats none of the checks. Neither keeps any state between calls.
 */
import { t } from '../i18n/translator';
import { checkDownloadUrl } from './addresses';
import type { Channel } from './channels';
import { CHANNEL_FEEDS, isChannel } from './channels';
import type { InstallerAsset, ManifestPayload } from './payload';
import { fail } from './updateError';
import { compareVersions } from './version';

/** A newer version for this installation. Size and SHA-256 tell one installer from another. */
export interface UpdateRelease extends Required<InstallerAsset>, Pick<ManifestPayload, 'version' | 'channel' | 'releaseDate' | 'minimumVersion' | 'notes'> {}

export type ReleaseDecision = { status: 'available'; release: UpdateRelease } | { status: 'current' };

/** Who asks for a release. */
export interface Installation {
  /** Such as "editor". */
  product: string;
  currentVersion: string;
  channel: Channel;
  /** Such as "win32-x64". */
  platform: string;
  allowLoopbackHttp: boolean;
}

/** What a verified release means for this installation. Refuses what isn't meant for it, and older versions. */
export function evaluateRelease(payload: ManifestPayload, installation: Installation): ReleaseDecision {
  const { product, currentVersion, channel, platform, allowLoopbackHttp } = installation;
  const { version, minimumVersion, releaseDate, notes } = payload;
  if (payload.product !== product) fail('wrong-product', t('The update manifest is for another product.'));
  // Has to come before the next line, which uses the channel as a key.
  if (!isChannel(channel)) fail('bad-channel', t('Unknown update channel {channel}.', { channel }));
  // The table lists which release channels an installation's channel accepts: beta takes a stable
  // release, but stable refuses a beta one.
  if (!CHANNEL_FEEDS[channel].includes(payload.channel)) {
    fail('wrong-channel', t('A {channel} release is not offered on the {channel2} channel.', { channel: payload.channel, channel2: channel }));
  }
  const step = compareVersions(version, currentVersion);
  // Stands before the minimum and the installer lookup, so a copy that is up to date need not
  // satisfy either.
  if (step === 0) return { status: 'current' };
  if (step < 0) {
    fail('downgrade', t('The offered version {version} is older than the installed {currentVersion}; it was refused.', { version, currentVersion }));
  }
  // With 1.1.0 installed, a minimum of 1.1.0 passes and one of 1.1.1 refuses.
  if (minimumVersion !== null && compareVersions(minimumVersion, currentVersion) > 0) {
    fail('below-minimum', t(
      'Version {version} cannot update {currentVersion} directly (needs {minimumVersion} or later). Download the installer from the website.',
      { version, currentVersion, minimumVersion },
    ));
  }
  // `fail` returns never, so `asset` keeps its full type without a further test.
  const asset = payload.platforms[platform]
    ?? fail('no-platform', t('Version {version} has no installer for {platform}.', { version, platform }));
  const { url, size, sha256, file = `Movri-Video-Editor-${version}.exe` } = asset;
  // `checkAsset` accepts loopback http for everyone; here the installation's own setting counts.
  checkDownloadUrl(url, allowLoopbackHttp);
  return {
    status: 'available',
    release: { version, channel: payload.channel, releaseDate, minimumVersion, notes, url, size, sha256, file },
  };
}

/** The newest of what several feeds offer; the first of equal ones. */
export function pickRelease(decisions: readonly ReleaseDecision[]): ReleaseDecision {
  // Remains the result when the list is empty or holds no offer.
  let best: ReleaseDecision = { status: 'current' };
  for (const decision of decisions) {
    if (decision.status !== 'available') continue;
    // With >= the last of equal versions would win.
    if (best.status !== 'available' || compareVersions(decision.release.version, best.release.version) > 0) best = decision;
  }
  return best;
}
