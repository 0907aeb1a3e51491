import { setPriority } from 'node:os';
import { runLibraryCommand } from './library/library';
import { serve } from './serve';

/** The helper program. */

const args = process.argv.slice(2);
try {
  if (args[0] === 'library') {
    // Nobody may notice that this goes on.
    setPriority(19);
    await runLibraryCommand(args.slice(1));
  } else serve(args);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
