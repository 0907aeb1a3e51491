import { execFile } from 'node:child_process';
import { readMessage } from '../helper/messages';
import { t } from '../i18n/translator';
import { fail } from './updateError';

/** The publisher's signature inside a Windows program, as the system judges it. */
export type AuthenticodeReading =
  | { Status: string; Subject: string | null; Thumbprint: string | null }
  /** Why there is none. */
  | { error: string };

export interface SignaturePolicy {
  /** Whether an installer without a signature is refused. */
  required: boolean;
  /** The subject of the expected signer's certificate. */
  publisher: string | null;
}

export type AuthenticodeVerdict = { accepted: true; checked: true } & (
  | { signed: false; note: string }
  | { signed: true; subject: string | null; thumbprint: string | null }
);

const PATIENCE_MS = 60_000;

/** Letters beyond ASCII leave as JSON's escapes: PowerShell writes them in the code page of a console. */
const AUTHENTICODE_SCRIPT = [
  "$ErrorActionPreference = 'Stop'",
  '$signature = Get-AuthenticodeSignature -LiteralPath $env:MOVRI_UPDATE_FILE',
  '$certificate = $signature.SignerCertificate',
  '$reading = @{ Status = [string]$signature.Status; Subject = $certificate.Subject; Thumbprint = $certificate.Thumbprint }',
  '$json = $reading | ConvertTo-Json -Compress',
  String.raw`[regex]::Replace($json, '[^\x20-\x7e]', { param($found) '\u{0:x4}' -f [int][char]$found.Value })`,
].join('; ');

export function powerShell({ SystemRoot: root = '' }: NodeJS.ProcessEnv = process.env): string {
  const windows = /^[A-Za-z]:\\[^"%]*$/.test(root) ? root : String.raw`C:\Windows`;
  return String.raw`${windows}\System32\WindowsPowerShell\v1.0\powershell.exe`;
}

/** Asks the system about a file. Its path is never part of a command. */
export function readAuthenticode(file: string, program = powerShell()): Promise<AuthenticodeReading> {
  return new Promise((resolve) => {
    execFile(program, ['-NoProfile', '-NonInteractive', '-Command', AUTHENTICODE_SCRIPT], {
      env: { ...process.env, MOVRI_UPDATE_FILE: file }, timeout: PATIENCE_MS, windowsHide: true, encoding: 'utf8',
    }, (failure, output) => {
      const reading = readMessage(output.trim()) as AuthenticodeReading | null;
      resolve(failure ? { error: 'PowerShell failed' } : reading ?? { error: 'unreadable answer' });
    });
  });
}

/** A certificate's subject without differences that mean nothing: blanks around commas, and several in a row. */
export const normalizeSubject = (subject?: string | null): string =>
  (subject ?? '').replace(/\s*,\s*/g, ', ').replace(/\s+/g, ' ').trim();

/** Accepts the signature of an installer, or refuses it. */
export function authenticodeDecision(
  reading: AuthenticodeReading, { required = false, publisher = null }: Partial<SignaturePolicy> = {},
): AuthenticodeVerdict {
  if ('error' in reading) fail('authenticode', t('The installer signature could not be checked. Try again or use Official downloads.'));
  const { Status: status, Subject: subject, Thumbprint: thumbprint } = reading;
  if (status === 'NotSigned') {
    if (required) fail('authenticode-unsigned', t('The installer is not signed with a code signing certificate; it was refused.'));
    return { accepted: true, signed: false, checked: true, note: t('Installer is not Authenticode-signed; not required yet.') };
  }
  if (status !== 'Valid') {
    fail('authenticode-invalid', t('The installer signature is not valid ({status}); it was refused.', { status: status || 'unknown' }));
  }
  if (publisher && normalizeSubject(subject) !== normalizeSubject(publisher)) {
    fail('authenticode-publisher', t('The installer is signed by "{Subject}", not by the expected publisher; it was refused.', { Subject: subject }));
  }
  if (required && !publisher) fail('bad-config', t('Authenticode is required but no publisher is configured.'));
  return { accepted: true, signed: true, checked: true, subject, thumbprint };
}
