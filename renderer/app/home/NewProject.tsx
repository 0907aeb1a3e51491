/*
 * Starts an empty project in the chosen shape. The shape lives in the store, where other code can
 * set it beforehand, and both the button and confirming a choice run the same creation, which
 * opens the project through tryToOpen.
 */
import { useEffect } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { unsavedJournalKey } from '../../../src/core/project/journalKey';
import type { Preferences } from '../../../src/core/project/preferences';
import { invokeMain } from '../../bridge/invoke';
import { withOwnLabels } from '../../model/housekeeping/ownLabels';
import { newProject } from '../../model/simple/project';
import { Button, CardText, ChoiceGroup } from '../../ui';
import { SHAPE_CHOICES } from '../editing/shapes';
import { useApp } from '../shell/appInfo';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { tryToOpen } from './openProject';

/**
 * ChoiceGroup works with a value, so the id is repeated under that name beside the fields that the
 * cards draw.
 */
const OPTIONS = SHAPE_CHOICES.map((shape) => ({ ...shape, value: shape.id }));

/** The card that starts an empty project in one of the four shapes. */
export function NewProject() {
  const { settings: { mode } } = useApp();
  // Null means that nothing was picked, and the card then shows 16:9.
  const shape = useStore(({ startShape }) => startShape ?? '16:9');
  // The effect is nothing but its cleanup: when the card goes away the pick is forgotten, so the
  // next visit starts at 16:9 again.
  useEffect(() => () => simpleStore.set({ startShape: null }), []);
  const create = () => void tryToOpen(async () => {
    // Made inside the callback, so each creation gets a new project, and its id also makes the
    // journal key.
    const project = newProject(t('Untitled project'), shape);
    // Labels are the advanced editor's.
    if (mode === 'advanced') project.settings = withOwnLabels(project.settings, await invokeMain<Preferences>('sx:prefs.load', []));
    // The mode from the settings is written into the project itself. There is no file yet, so the
    // path is null, and nothing has been changed, so it isn't dirty.
    return { project: { ...project, movri: { ...project.movri, mode } }, path: null, key: unsavedJournalKey(project.id), dirty: false };
  });
  return (
    <section className="home-new">
      <div>
        <h2>{t('New project')}</h2>
        <p>{t('Pick the shape of the video. You can change it later.')}</p>
      </div>
      <Button variant="primary" size="lg" icon="plus" onClick={create}>{t('Create project')}</Button>
      <ChoiceGroup label={t('Shape of the video')} className="mv-cards home-shapes" options={OPTIONS} value={shape} onChange={(startShape) => simpleStore.set({ startShape })} onConfirm={create}>
        {({ name, use, w, h }) => (
          <>
            <span className="home-shape"><i style={{ width: w, height: h }} /></span>
            <CardText title={name} text={use} />
          </>
        )}
      </ChoiceGroup>
    </section>
  );
}
