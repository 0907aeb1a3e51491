import { open } from 'node:fs/promises';

/** Endings by which desktops run a file, whatever is in it. */
const PROGRAM = /\.(desktop|appimage|jar|exe|msi|com|bat|cmd|sh|run|py|pl|rb|js|ps1|vbs|scr|lnk|command|app|deb|rpm|flatpakref)$/i;
/** How scripts, programs and starters begin. */
const BEGINNINGS = ['#!', '\x7fELF', 'MZ', '[Desktop Entry]'];

/** Whether opening the file would run something. A file that can't be read counts as none. */
export async function isProgram(path: string): Promise<boolean> {
  if (PROGRAM.test(path)) return true;
  try {
    await using file = await open(path);
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4096), 0, 4096, 0);
    const text = buffer.toString('latin1', 0, bytesRead);
    return BEGINNINGS.some((beginning) => text.startsWith(beginning)) || /^\[Desktop Entry\]/m.test(text);
  } catch {
    return false;
  }
}
