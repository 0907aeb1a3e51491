import { t } from '../i18n/translator';
import { feedUrl } from './addresses';
import type { Channel } from './channels';
import { CHANNEL_FEEDS } from './channels';
import type { UpdateSettings } from './config';
import { verifyManifest } from './manifest';
import type { ReleaseDecision } from './release';
import { evaluateRelease, pickRelease } from './release';
import { fetchText } from './request';
import { codeOf, fail, QUIET_CODES } from './updateError';

const PATIENCE_MS = 20_000;

/** Who looks for a release. */
export interface Searcher {
  currentVersion: string;
  channel: Channel;
  /** Such as "win32-x64". */
  platform: string;
  signal: AbortSignal;
}

/** The newest release that the feeds of a channel offer. One refusal among them ends it. */
export async function evaluateFeeds(settings: UpdateSettings, { signal, ...searcher }: Searcher): Promise<ReleaseDecision> {
  const { allowLoopbackHttp } = settings;
  const decisions: ReleaseDecision[] = [];
  const failures: unknown[] = [];
  for (const feed of CHANNEL_FEEDS[searcher.channel]) {
    try {
      const manifest = await fetchText(feedUrl(settings.feedUrl, feed), { timeoutMs: PATIENCE_MS, allowLoopbackHttp, signal });
      decisions.push(evaluateRelease(verifyManifest(manifest, settings.keys).payload, { ...settings, ...searcher }));
    } catch (error) {
      // Nobody has to publish on the other channels.
      if (feed === searcher.channel || codeOf(error) !== 'no-feed') failures.push(error);
    }
  }
  // Whoever runs a beta has left the last stable version behind.
  const isRefusal = (code: string) => !QUIET_CODES.has(code) && !(code === 'downgrade' && decisions.length > 0);
  const refusal = failures.find((error) => isRefusal(codeOf(error)));
  if (refusal) throw refusal;
  if (decisions.length > 0) return pickRelease(decisions);
  throw failures[0] ?? fail('network', t('The update server could not be reached.'));
}
