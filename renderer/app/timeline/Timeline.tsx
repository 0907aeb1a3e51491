import { t } from '../../../packages/app-core/i18n/translator';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { Lanes } from './Lanes';
import './timeline.css';
import { TimelineToolbar } from './TimelineToolbar';

/** The film on its lanes, under the tools that cut it. */
export function Timeline({ onVoiceOver }: { onVoiceOver(): void }) {
  const project = useStore((state) => state.project);
  return (
    <section className="mv-panel timeline" aria-label={t('Timeline')}>
      <TimelineToolbar onVoiceOver={onVoiceOver} />
      {project && <Lanes key={simpleStore.opening} project={project} />}
    </section>
  );
}
