import { useEffect, useState } from 'react';
import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import { callHelper } from '../../bridge/helper';
import { musicTrack, seqOf } from '../../model/simple/lanes';
import { TEXT_STYLES } from '../../model/simple/titles/textPresets';
import { Button, Group, ProgressBar, SelectField } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { captionsFromSpeech } from './speechCaptions';
import { runTool, useToolRun } from './toolRuns';
import { ToolStatus } from './ToolStatus';

const NAME = 'captions';

/** In the words of whoever reads, such as "anglais". */
const nameOf = (language: string) => new Intl.DisplayNames([document.documentElement.lang], { type: 'language' }).of(language) ?? language;

/** In their own words. */
const LANGUAGES = Object.entries({
  en: 'English', nl: 'Nederlands', de: 'Deutsch', fr: 'Français', es: 'Español', pt: 'Português', it: 'Italiano',
}).map(([value, label]) => ({ value, label }));

interface Readiness {
  ready: boolean;
  /** Whether this version can make captions at all. */
  built: boolean;
  /** Two letters each; absent when every one is understood. */
  languages?: string[];
}

/** Milliseconds until a helper that didn't answer is asked again: it may still be starting. */
const ASK_AGAIN = 2000;

/** What the helper says about itself; null until it does. */
function useReadiness(): Readiness | null {
  const [readiness, setReadiness] = useState<Readiness | null>(null);
  useEffect(() => {
    let isShown = true;
    let waiting: ReturnType<typeof setTimeout> | undefined;
    const ask = () => void callHelper<Readiness>('cap.ready').then(
      (answer) => { if (isShown) setReadiness(answer); },
      () => { if (isShown) waiting = setTimeout(ask, ASK_AGAIN); },
    );
    ask();
    return () => {
      isShown = false;
      clearTimeout(waiting);
    };
  }, []);
  return readiness;
}

/** Sound that comes as a file lies among the music, also when somebody talks in it. */
function nothingHeard(): string {
  const { project } = simpleStore.get();
  return project && musicTrack(seqOf(project)).clips.length > 0
    ? t('No speech was found in the film. If someone talks on the Music lane, drag that sound to the Voice lane.')
    : t('No speech was found in the film.');
}

function start(style: string, language: string): void {
  void runTool(NAME, async ({ report, isStopped }) => {
    const n = await captionsFromSpeech(style, language, report, isStopped);
    if (n === 0 && isStopped()) return;
    simpleStore.toast('info', n
      ? t('{n, plural, one {# caption added} other {# captions added}} on their own lane.', { n })
      : nothingHeard());
  }, (reason) => t('Captions could not be made: {reason}', { reason }));
}

/** Makes captions of what is said in the film. */
export function SpeechCaptionsBox() {
  const run = useToolRun(NAME);
  const readiness = useReadiness();
  const [style, setStyle] = useState('cap-clean');
  const [chosen, setLanguage] = useState('auto');
  const understood = LANGUAGES.filter(({ value }) => readiness?.languages?.includes(value) ?? true);
  // Where one language is understood there is nothing to find out.
  const languages = understood.length === 1
    ? understood
    : [{ value: 'auto', label: t('Find out by itself') }, ...understood];
  const language = languages.find(({ value }) => value === chosen)?.value ?? languages[0]!.value;
  const styles = TEXT_STYLES.filter(({ group }) => group === 'caption')
    .map(({ id, name }) => ({ value: id, label: translateValue(name) }));
  const hint = t(
    'What is said in your clips becomes captions, at the right moments. It runs on this PC; nothing is uploaded.',
  );
  return (
    <Group title={t('Captions from speech')}>
      <div className="tool-captions">
        <p className="mv-hint">{hint}</p>
        <SelectField
          label={t('Language')} options={languages} value={language}
          onChange={({ target }) => setLanguage(target.value)}
        />
        {languages.length === 1 && document.documentElement.lang !== language && (
          <p className="mv-hint">{t('Only {language} is understood. Speech in other languages becomes wrong words.', { language: nameOf(language) })}</p>
        )}
        <SelectField
          label={t('Style')} options={styles} value={style} onChange={({ target }) => setStyle(target.value)}
        />
        <Button
          icon="captions" disabled={readiness?.ready === false || run !== undefined}
          onClick={() => start(style, language)}
        >
          {t('Make captions from speech')}
        </Button>
        {run && (
          <>
            <ProgressBar label={t('Listening')} value={run.pct / 100} />
            <ToolStatus
              name={NAME} run={run} text={run.name ? t('Listening to {name}…', { name: run.name }) : t('Listening')}
            />
          </>
        )}
        {readiness?.ready === false && (
          <p className="mv-hint">
            {readiness.built
              ? t('The speech model is not installed. Reinstall Movri Video Editor to add it.')
              : t('Captions from speech are not part of this version of the editor.')}
          </p>
        )}
      </div>
    </Group>
  );
}
