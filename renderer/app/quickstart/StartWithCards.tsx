import { useState } from 'react';
import type { CSSProperties } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../bridge/host';
import type { IconName } from '../../ui';
import { Card } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { QuickStartKind } from './QuickStartDialog';
import { QuickStartDialog } from './QuickStartDialog';
import './quickstart.css';
import { createSampleProject } from './quickStarts';

interface StartCard {
  kind: QuickStartKind | 'sample';
  icon: IconName;
  title: string;
  text: string;
  /** The kind of clip whose colours it wears. */
  colors: string;
}

const CARDS: readonly StartCard[] = [
  { kind: 'beat', icon: 'music', title: t('Beat montage'), text: t('Your clips cut to the beat of a song.'), colors: 'music' },
  { kind: 'slideshow', icon: 'image', title: t('Photo slideshow'), text: t('Photos with gentle moves and music.'), colors: 'voice' },
  {
    kind: 'template', icon: 'grid', title: t('Template'), text: t('Twelve ready starts: holiday, birthday, travel story and more.'), colors: 'video',
  },
  { kind: 'sample', icon: 'film', title: t('Sample project'), text: t('Try everything on a short film that comes with the app.'), colors: 'title' },
];

const colorsOf = (kind: string) => ({ '--kind': `var(--mv-clip-${kind})`, '--mark': `var(--mv-clip-${kind}-mark)` }) as CSSProperties;

/** The quick starts beside an empty project. */
export function StartWithCards() {
  const [choosing, setChoosing] = useState<QuickStartKind | null>(null);
  const [busy, setBusy] = useState(false);
  const openSample = async () => {
    setBusy(true);
    const { opening } = simpleStore;
    try {
      const project = await createSampleProject();
      if (simpleStore.opening === opening) simpleStore.open(project, null, { dirty: true });
    } catch (error) {
      simpleStore.toast('error', hostErrorMessage(error));
    } finally {
      setBusy(false);
    }
  };
  return (
    <section className="quickstart-cards">
      <h2>{t('Or start with')}</h2>
      <div className="mv-cards">
        {CARDS.map(({ kind, colors, text, ...card }) => (
          <Card
            key={kind} {...card} style={colorsOf(colors)} disabled={busy} busy={busy && kind === 'sample'} className={busy && kind !== 'sample' ? 'mv-off' : undefined}
            text={busy && kind === 'sample' ? t('Getting the film ready. The first time takes a little longer.') : text}
            onClick={() => (kind === 'sample' ? void openSample() : setChoosing(kind))}
          />
        ))}
      </div>
      {choosing && <QuickStartDialog kind={choosing} onClose={() => setChoosing(null)} />}
    </section>
  );
}
