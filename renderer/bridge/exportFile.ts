import { invokeMain } from './invoke';

/** A file that came into being, and where: the wanted name may have been taken. */
export interface MadeFile {
  output: string;
  bytes: number;
}

/** A file that is written in pieces. It gets its name only when it is whole. */
export interface OpenFile {
  write(position: number, data: Uint8Array): Promise<void>;
  /** Gives the file its name, numbered where that is taken; with `replace`, in place of the older file. */
  finish(replace?: boolean): Promise<MadeFile>;
  /** Leaves nothing of it. */
  discard(): Promise<void>;
}

export async function openFile(target: string): Promise<OpenFile> {
  const id = await invokeMain<string>('export:open', target);
  return {
    write: async (position, data) => { await invokeMain('export:write', { id, position, data }); },
    finish: async (replace) => {
      const { path: output, bytes } = await invokeMain<{ path: string; bytes: number }>('export:close', { id, ok: true, ...replace && { replace } });
      return { output, bytes };
    },
    discard: async () => { await invokeMain('export:close', { id, ok: false }); },
  };
}
