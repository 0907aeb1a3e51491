import { t } from '../../../../packages/app-core/i18n/translator';
import type { Marker } from '../../../../src/core/model/clip';
import type { FormRow } from '../../controls';

/** For whoever lines clips up by their markers: what happens where none of them has any. */
export const unmarkedNote = <Values>(isMeant: (values: Values) => boolean, clipsOf: (values: Values) => readonly { markers?: readonly Marker[] }[]): FormRow<Values> => ({
  note: t('None of these clips has a marker. Their beginnings will meet.'),
  shown: (values) => isMeant(values) && !clipsOf(values).some(({ markers }) => markers?.length),
});
