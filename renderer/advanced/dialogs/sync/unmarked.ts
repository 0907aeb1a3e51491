import { t } from '../../../../packages/app-core/i18n/translator';
import type { Marker } from '../../../../src/core/model/clip';
import type { ProjectItem } from '../../../../src/core/model/project';
import { startText } from '../../../model/timeline/multicamSequence';
import type { FormRow } from '../../controls';

/** For whoever lines clips up by their markers: what happens where none of them has any. */
export const unmarkedNote = <Values>(isMeant: (values: Values) => boolean, clipsOf: (values: Values) => readonly { markers?: readonly Marker[] }[]): FormRow<Values> => ({
  note: t('None of these clips has a marker. Their beginnings will meet.'),
  shown: (values) => isMeant(values) && clipsOf(values).length > 0 && !clipsOf(values).some(({ markers }) => markers?.length),
});

/** For whoever lines items up by timecode: what happens to those without one. */
export const timelessNote = <Values>(isMeant: (values: Values) => boolean, itemsOf: (values: Values) => readonly ProjectItem[]): FormRow<Values> => {
  const timeless = (values: Values) => itemsOf(values).filter((item) => !startText(item));
  return {
    note: (values) => t('Without a timecode, these begin with the first clip: {value}', { value: timeless(values).map(({ name }) => name).join(', ') }),
    shown: (values) => isMeant(values) && timeless(values).length > 0,
  };
};
