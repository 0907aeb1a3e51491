/*
 * Puts together the page where work begins: a button to open a project file, the card for a new
 * project, the starting cards and the recent projects. It fetches the default folder for its
 * header, and the sections below look after themselves.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { Button } from '../../ui';
import { StartWithCards } from '../quickstart/StartWithCards';
import { useApp } from '../shell/appInfo';
import { NewProject } from './NewProject';
import { openProject } from './openProject';
import { PageHeader } from './PageHeader';
import { RecentProjects } from './RecentProjects';

/**
 * A null path means that no file was chosen, and then nothing happens.
 */
async function chooseProject(): Promise<void> {
  const path = await invokeMain<string | null>('dialog:openProject');
  if (path) await openProject(path);
}

export function ProjectsPage() {
  const { settings: { versions } } = useApp();
  // While this is empty the header gets no text, so the sentence never appears without its folder.
  const [dir, setDir] = useState('');
  useEffect(() => {
    void invokeMain<string>('project:defaultDir').then(setDir).catch(faultIn('project:defaultDir'));
  }, []);
  return (
    <>
      <PageHeader title={t('Projects')} text={dir && t('Saved in {dir}. Every project keeps its last {n} versions.', { dir, n: versions })}>
        <Button icon="folder-open" onClick={() => void chooseProject()}>{t('Open project file…')}</Button>
      </PageHeader>
      <NewProject />
      <StartWithCards />
      <RecentProjects />
    </>
  );
}
