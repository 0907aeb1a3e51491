import { t } from '../../../packages/app-core/i18n/translator';
import type { ParamDef } from '../model/params';

/** A colour wheel: offsets of red, green and blue. */
export const wheelParam = (id: string, name: string): ParamDef =>
  ({ id, name, type: 'wheel', default: [0, 0, 0], group: t('Color Wheels') });
