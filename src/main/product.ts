import { existsSync } from 'node:fs';
import path from 'node:path';
import { version } from '../../package.json';
import { PRODUCT_NAMES } from '../../packages/app-core/paths';

/** Facts and settings of this build. */

export const PRODUCT = 'editor';
export const NAME = PRODUCT_NAMES[PRODUCT];
export const VERSION = version;
export const COMPANY = 'Movri';
export const COPYRIGHT = `© ${COMPANY}`;

/** Where the window's pages live. Values kept by the window belong to this origin. */
export const ORIGIN = 'http://movri-app.localhost';

/** Hosts that links may open in the system browser. */
export const EXTERNAL_HOSTS: readonly string[] = ['www.debian.org', 'packages.debian.org', 'wiki.debian.org'];
/** The maker's server, once there is one: it takes crash reports and offers downloads. */
export const MAKER_SITE: string | null = null;
export const DOWNLOAD_PAGE: string | null = MAKER_SITE && `${MAKER_SITE}/download/`;

/** The folder `dist` with the built program. */
const built = path.resolve(import.meta.dirname, '..');
export const PAGES = path.join(built, 'pages');
/** A development copy runs beside its sources. */
export const IS_DEVELOPMENT = existsSync(path.join(built, '../src/main'));
export const RESOURCES = IS_DEVELOPMENT ? path.join(built, '../resources') : path.join(built, 'resources');
