import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { authenticodeDecision, powerShell, readAuthenticode } from './authenticode';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-signature-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const MOVRI = 'CN=Movri, O=Movri Ltd';
const reading = (Status: string, Subject: string | null = null) => ({ Status, Subject, Thumbprint: Subject && 'AB12' });

test.each<[ReturnType<typeof reading> | { error: string }, object, string | object]>([
  [reading('NotSigned'), {}, { signed: false, note: 'Installer is not Authenticode-signed; not required yet.' }],
  [reading('NotSigned'), { required: true }, 'authenticode-unsigned'],
  [reading('HashMismatch', MOVRI), {}, 'authenticode-invalid'],
  [reading(''), {}, 'authenticode-invalid'],
  [reading('Valid', MOVRI), {}, { signed: true, subject: MOVRI, thumbprint: 'AB12' }],
  [reading('Valid', MOVRI), { required: true }, 'bad-config'],
  [reading('Valid', 'CN=Movri ,O=Movri   Ltd '), { required: true, publisher: MOVRI }, { signed: true }],
  [reading('Valid', MOVRI.toLowerCase()), { publisher: MOVRI }, 'authenticode-publisher'],
  [reading('Valid'), { publisher: MOVRI }, 'authenticode-publisher'],
  [{ error: 'PowerShell failed' }, {}, 'authenticode'],
])('%j under %j', (given, policy, expected) => {
  const decide = () => authenticodeDecision(given, policy);
  if (typeof expected === 'string') expect(decide).toThrow(expect.objectContaining({ code: expected }));
  else expect(decide()).toMatchObject({ accepted: true, checked: true, ...expected });
});

test.each([
  ['D:\\Windows', 'D:\\Windows\\'], ['C:\\%TEMP%', 'C:\\Windows\\'], ['C:\\a"b', 'C:\\Windows\\'], ['\\\\server\\share', 'C:\\Windows\\'], [undefined, 'C:\\Windows\\'],
])('with the system in %s, PowerShell is below %s', (SystemRoot, start) => {
  expect(powerShell({ SystemRoot })).toBe(`${start}System32\\WindowsPowerShell\\v1.0\\powershell.exe`);
});

test.each<[string, object]>([
  [String.raw`printf '{"Status":"Valid","Subject":"CN=M\u00fcller","Thumbprint":"%s"}\r\n' "$MOVRI_UPDATE_FILE"`, { Status: 'Valid', Subject: 'CN=Müller', Thumbprint: '/ä b.exe' }],
  ['case "$*" in *.exe*) ;; *) echo "{\\"Status\\":\\"$#\\"}";; esac', { Status: '4' }],
  ['echo null', { error: 'unreadable answer' }],
  ['echo {}; exit 1', { error: 'PowerShell failed' }],
])('a shell that does %s', async (script, expected) => {
  const program = path.join(folder, 'powershell');
  writeFileSync(program, `#!/bin/sh\n${script}\n`);
  chmodSync(program, 0o755);
  expect(await readAuthenticode('/ä b.exe', program)).toEqual(expected);
});

test('a shell that is missing', async () => expect(await readAuthenticode('/a.exe', path.join(folder, 'none'))).toEqual({ error: 'PowerShell failed' }));
