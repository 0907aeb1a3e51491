import { t } from '../../../../packages/app-core/i18n/translator';
import { activeOf, shownProject } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { drawnSize } from '../../media/playback/drawnSize';
import { FilmPicture } from './FilmPicture';

/** The reference frame of the program, drawn like the frame that it is compared with. Its size is in pixels of the window. */
export function ComparisonView({ width, height }: { width: number; height: number }) {
  const { comparison, referenceFrame, displayMode, pausedResolution } = useApp((state) => state.monitor);
  const project = useApp(shownProject);
  const sequence = activeOf(project);
  if (!sequence) return null;
  const size = drawnSize(sequence.settings, pausedResolution, width * devicePixelRatio);
  return (
    <div className={`monitor-reference is-${comparison}`}>
      <div style={{ width, height }}>
        <FilmPicture film={{ project, sequence }} frame={referenceFrame ?? 0} {...size} displayMode={displayMode} label={t('Reference')} />
      </div>
      <span>{`${t('Reference')} ${referenceFrame === null ? t('(frame 0)') : `@ ${referenceFrame}`}`}</span>
    </div>
  );
}
