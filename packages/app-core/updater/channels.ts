export const RELEASE_CHANNELS = ['stable', 'beta'] as const;

export type Channel = (typeof RELEASE_CHANNELS)[number];

export const isChannel = (value: unknown): value is Channel => (RELEASE_CHANNELS as readonly unknown[]).includes(value);

/** The feeds that somebody on a channel receives, in the order in which they are read. */
export const CHANNEL_FEEDS: Readonly<Record<Channel, readonly Channel[]>> = { stable: ['stable'], beta: ['beta', 'stable'] };
