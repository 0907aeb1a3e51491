import { constants, createReadStream, createWriteStream } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

/** How disks say that they know no rights of files, as those in a network do. */
const NO_RIGHTS: ReadonlySet<unknown> = new Set(['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS']);

/** Copies a file over another one, in no time where the disk can share its content. Rights come along if the disk takes them. */
export async function copyContent(file: string, target: string): Promise<void> {
  await copyFile(file, target, constants.COPYFILE_FICLONE).catch(async (error: NodeJS.ErrnoException) => {
    if (!NO_RIGHTS.has(error.code)) throw error;
    await pipeline(createReadStream(file), createWriteStream(target));
  });
}
