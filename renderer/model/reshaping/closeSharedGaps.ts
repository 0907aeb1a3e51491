import { t } from '../../../packages/app-core/i18n/translator';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { sequenceGaps } from '../timeline/gaps';
import { trackEdit } from '../timeline/plainTracks';
import { rippleDeleteGap } from './removal';

/** Closes every gap that all tracks share. */
export const closeSharedGaps = trackEdit((context: EditContext): EditResult => {
  const results = sequenceGaps(context.sequence).reverse().map(([from]) => rippleDeleteGap(context, undefined, from));
  const warnings = results.flatMap((result) => result.warnings ?? []);
  return { ...editResult(t('Close Gap')), ...warnings.length && { warnings } };
});
