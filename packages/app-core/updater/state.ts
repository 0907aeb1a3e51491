import type { AuthenticodeVerdict } from './authenticode';
import type { Channel } from './channels';
import { isChannel } from './channels';
import type { Progress } from './download';
import type { UpdateRelease } from './release';

export interface UpdatePreferences {
  /** Check at the start and on a timer, download, and install when the program is closed safely. */
  automatic: boolean;
  channel: Channel;
}

export interface UpdateState {
  phase: 'idle' | 'disabled' | 'checking' | 'up-to-date' | 'downloading' | 'verifying' | 'ready' | 'error';
  /** The running version. */
  version: string;
  /** Whether updates can work on this copy. */
  supported: boolean;
  /** Whether the publisher has set them up. */
  configured: boolean;
  /** Why they cannot work here, else empty. */
  reason: string;
  preferences: UpdatePreferences;
  /** Why this program cannot install them by itself, although it finds them. */
  installReason: string | null;
  /** Why the last one was not installed. */
  installError: string | null;
  /** ISO 8601. */
  lastCheck: string | null;
  /** Being downloaded, verified, or ready. */
  release: UpdateRelease | null;
  progress: Progress | null;
  error: { code: string; message: string } | null;
  authenticode: AuthenticodeVerdict | null;
  /** The person has put the offered release off. */
  dismissed: boolean;
  /** An installer starts when the program ends. */
  pendingInstall: boolean;
  /** Whether the maker has a page with downloads. */
  hasDownloads: boolean;
}

export function validPreferences(value: unknown, fallback: UpdatePreferences): UpdatePreferences {
  const { automatic, channel } = (value ?? {}) as { automatic?: unknown; channel?: unknown };
  return {
    automatic: typeof automatic === 'boolean' ? automatic : fallback.automatic,
    channel: isChannel(channel) ? channel : fallback.channel,
  };
}
