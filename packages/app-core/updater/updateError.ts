/** Why an update was refused, or could not be had. */
export type UpdateErrorCode =
  | 'invalid-version' | 'bad-key' | 'bad-config' | 'bad-manifest' | 'bad-url' | 'not-configured' | 'unsigned' | 'untrusted-key'
  | 'bad-signature' | 'wrong-product' | 'bad-channel' | 'wrong-channel' | 'downgrade' | 'below-minimum' | 'no-platform' | 'size-mismatch'
  | 'sha256-mismatch' | 'missing' | 'authenticode' | 'authenticode-unsigned' | 'authenticode-invalid' | 'authenticode-publisher'
  | QuietCode;

/** Reasons that only mean "no connection". Nobody is disturbed by them who didn't ask for a check. */
type QuietCode = 'network' | 'no-feed' | 'not-found' | 'interrupted' | 'aborted';

export const QUIET_CODES: ReadonlySet<string> = new Set<QuietCode>(['network', 'no-feed', 'not-found', 'interrupted', 'aborted']);

export class UpdateError extends Error {
  constructor(readonly code: UpdateErrorCode, message: string) {
    super(message);
  }
}

/** Ends what is going on with a message in the person's language. */
export function fail(code: UpdateErrorCode, message: string): never {
  throw new UpdateError(code, message);
}

/** The code of a failure; "error" for one that isn't the updater's own, such as a full disk. */
export const codeOf = (error: unknown): string => (error instanceof UpdateError ? error.code : 'error');
