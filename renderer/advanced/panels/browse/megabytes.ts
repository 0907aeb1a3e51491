import { fixed } from '../../../../packages/app-core/i18n/translator';

const BYTES_IN_MB = 1 << 20;

/** A size in bytes as "3.4", in megabytes. */
export const megabytes = (bytes: number): string => fixed(bytes / BYTES_IN_MB, 1);
