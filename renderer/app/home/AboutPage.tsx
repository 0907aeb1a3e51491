import { t } from '../../../packages/app-core/i18n/translator';
import { Button } from '../../ui';
import { askDesktop } from '../editing/askDesktop';
import { useApp } from '../shell/appInfo';
import { PageHeader } from './PageHeader';

export function AboutPage() {
  const { info: { version, copyright } } = useApp();
  return (
    <>
      <PageHeader title={t('About')} text={t('Movri Video Editor {version}', { version })} />
      <section className="home-card home-about">
        <p>{t('Edit videos on this PC, simple or advanced, fast on your graphics card. Your videos never leave this PC.')}</p>
        <p className="mv-hint">{copyright}</p>
        <Button variant="ghost" icon="file-text" onClick={() => askDesktop('shell:notices')}>{t('Open source notices')}</Button>
      </section>
    </>
  );
}
