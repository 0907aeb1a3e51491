import { useCallback, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { faultIn } from '../../../bridge/faults';
import { filmLength, seqOf } from '../../../model/simple/lanes';
import { Button, Callout, useKeys } from '../../../ui';
import { useApp } from '../../shell/appInfo';
import { simpleStore } from '../../store/simpleStore';
import { useStore } from '../../store/useStore';

const STEPS = [
  { target: 'import', text: t('Start here: add your videos, photos and music. Your originals are never changed.') },
  { target: 'timeline', text: t('Your film is built here. Drag clips to change the order; drag their edges to make them shorter.') },
  { target: 'export', text: t('When it looks right, export the video for YouTube, your phone or your TV.') },
] as const;

/** Pixels that the card takes, with its shadow. */
const WIDTH = 320;
const GAP = 10;

/** Beside the panel that a card tells about, else above it: what is explained stays in sight. */
function placeBeside(target: string, height = 130): { x: number; y: number } {
  const element = document.querySelector(`[data-coach="${target}"]`);
  if (!element) return { x: 120, y: 120 };
  const { left, top, bottom } = element.getBoundingClientRect();
  const panel = element.closest('.mv-panel')?.getBoundingClientRect();
  if (!panel) return { x: Math.max(8, Math.min(left, window.innerWidth - WIDTH)), y: bottom + GAP };
  if (panel.right + WIDTH <= window.innerWidth) return { x: panel.right + GAP, y: top };
  // Clear of the library's tiles and of the player's buttons, which come next.
  const library = document.querySelector('[data-coach="import"]')?.closest('.mv-panel')?.getBoundingClientRect();
  const buttons = document.querySelector('.player-transport')?.getBoundingClientRect();
  return { x: (library?.right ?? panel.left) + GAP, y: (buttons?.top ?? panel.top) - height - GAP };
}

/** The tour of first use, for whoever begins with an empty film: three cards, each beside what it tells about. */
export function CoachMarks() {
  const { settings: { onboardingDone }, changeSettings } = useApp();
  const [reached, setReached] = useState<number | null>(() => {
    const { project } = simpleStore.get();
    return !onboardingDone && project && filmLength(seqOf(project)) === 0 ? 0 : null;
  });
  // What its first card asks for is done.
  const hasMedia = useStore(({ project }) => project !== null && Object.values(project.items).some(({ media }) => media));
  if (reached === null) return null;
  const step = reached === 0 && hasMedia ? 1 : reached;
  const end = () => {
    setReached(null);
    void changeSettings({ onboardingDone: true }).catch(faultIn('settings:set'));
  };
  return <CoachMark step={step} onNext={() => setReached(step + 1)} onDone={end} />;
}

function CoachMark({ step, onNext, onDone }: { step: number; onNext(): void; onDone(): void }) {
  const { target, text } = STEPS[step]!;
  const [place, setPlace] = useState(() => placeBeside(target));
  // The first card comes with the screen, whose parts have no places yet while it is drawn.
  const atStep = useCallback((card: HTMLElement | null) => { if (card) setPlace(placeBeside(target, card.parentElement?.offsetHeight)); }, [target]);
  useKeys('panel', (event) => {
    if (event.key !== 'Escape') return false;
    onDone();
    return true;
  });
  const last = step === STEPS.length - 1;
  return (
    <Callout label={t('Tour, step {n} of 3', { n: step + 1 })} {...place}>
      <p key={step} ref={atStep}>{text}</p>
      <div className="editor-tour">
        <span>{t('{n} of 3', { n: step + 1 })}</span>
        <Button variant="ghost" size="sm" onClick={onDone}>{t('Skip')}</Button>
        <Button size="sm" autoFocus key={step} onClick={last ? onDone : onNext}>{last ? t('Done') : t('Next')}</Button>
      </div>
    </Callout>
  );
}
