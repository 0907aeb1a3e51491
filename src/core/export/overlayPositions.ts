import { markMessage } from '../../../packages/app-core/i18n/translator';

/** Where an overlay stands in the picture. Stored in English, translated where they are shown. */
export const OVERLAY_POSITIONS: readonly string[] = [
  markMessage('Top Left'), markMessage('Top Center'), markMessage('Top Right'),
  markMessage('Center Left'), markMessage('Center'), markMessage('Center Right'),
  markMessage('Bottom Left'), markMessage('Bottom Center'), markMessage('Bottom Right'),
];
