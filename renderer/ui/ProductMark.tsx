import { t } from '../../packages/app-core/i18n/translator';

/** The brand mark and the product's name, for title strips. */
export function ProductMark() {
  return (
    <>
      <svg className="mv-titlebar__mark" viewBox="0 0 20 20" fill="currentColor" aria-hidden>
        <path d="M4.5 5h2.2v10H4.5zM8.3 5l7.4 5-7.4 5z" />
      </svg>
      <strong className="mv-titlebar__name">{t('Movri Video Editor')}</strong>
    </>
  );
}
