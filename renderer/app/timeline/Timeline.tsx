import { t } from '../../../packages/app-core/i18n/translator';

export function Timeline({ onVoiceOver }: { onVoiceOver(): void }) {
  return <section className="mv-panel" aria-label={t('Timeline')} data-coach="timeline" onDoubleClick={onVoiceOver} />;
}
