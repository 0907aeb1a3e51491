import { memo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { classes } from '../../../ui';
import { useApp } from '../../core/store/useApp';
import { isCurrent } from '../../media/export/previews/renderedRanges';
import { chosenRenderer } from '../../media/playback/drawer';

/** What was rendered of the sequence, and whether it still looks like that. */
export const RenderedBars = memo(({ sequence, scale }: { sequence: Sequence; scale: number }) => {
  const project = useApp((state) => state.project);
  // What one renderer has drawn is out of date for the other.
  useApp(chosenRenderer);
  return sequence.renderedRanges.map((range) => {
    const { start, end, file } = range;
    const isGood = isCurrent(project, sequence, range);
    return (isGood || file !== '') && (
      <div
        key={`${start} ${file}`} className={classes('tracks-rendered', !isGood && 'is-outdated')}
        data-tip={isGood ? t('Rendered previews') : t('Previews out of date — render again')}
        style={{ left: start / scale, width: Math.max(1, (end - start) / scale) }}
      />
    );
  });
});
