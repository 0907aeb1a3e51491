/*
 * Offers the matte job as `bg.` methods: start one, then ask, cancel or close through the shared
 * job functions.
 */
import { cancelJob, closeJob, jobStatus, startJob } from '../jobs';
import type { Method } from '../server';
import { makeMatte, readMatteJobSpec } from './matteJob';
import { hasPersonFinder } from './personFinder';

export const MATTE_METHODS: Readonly<Record<string, Method>> = {
  'bg.ready': () => ({ ready: hasPersonFinder(), built: true }),
  'bg.start': (params) => {
    // Read before the job starts, so bad parameters fail this call itself.
    const spec = readMatteJobSpec(params);
    return startJob((control) => makeMatte(spec, control));
  },
  'bg.status': jobStatus,
  'bg.cancel': cancelJob,
  'bg.close': closeJob,
};
