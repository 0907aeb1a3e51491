/*
 * Offers two ways back to earlier work: recovery copies that were saved automatically, and the
 * stored versions of a project. The page settles on one project path, from the user's choice or
 * else from its lists, and hands it to the table, which asks the main process for that project's
 * versions. Opening a version reads its text, parses it and opens the result as a changed project
 * without a path, so it isn't tied to the file it came from.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { projectNameOf } from '../../../src/core/project/endings';
import { unsavedJournalKey } from '../../../src/core/project/journalKey';
import { momentLabel, versionLabel } from '../../bridge/dates';
import { faultIn } from '../../bridge/faults';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { fromText } from '../../model/saving/projectText';
import type { RecoveryCopy } from '../../model/saving/recoveryCopies';
import { recoveryCopies } from '../../model/saving/recoveryCopies';
import { nameOfCopy } from '../../model/saving/recoveryQuestion';
import { Button, EmptyState, SelectField } from '../../ui';
import { useApp } from '../shell/appInfo';
import { openRecoveryCopy } from '../shell/recovery';
import { simpleStore } from '../store/simpleStore';
import type { NamedProject } from './distinction';
import { distinction } from './distinction';
import { tryToOpen } from './openProject';
import { PageHeader } from './PageHeader';

/**
 * The main process lists these for one project path, and the table shows them in the order they
 * arrive, calling the first one the latest.
 */
interface ProjectVersion {
  /** Milliseconds since the epoch. */
  at: number;
  /**
   * Its base name has to begin with the time in milliseconds, because openVersion reads the time
   * from there.
   */
  file: string;
}

async function openVersion({ file }: ProjectVersion): Promise<void> {
  // Reading and parsing happen inside the callback, so tryToOpen covers a failure in either, and
  // the message below waits for its answer.
  const isOpen = await tryToOpen(async () => {
    const project = fromText(await invokeMain<string>('project:readVersion', file));
    // The project itself, or another version of it, may have a recovery copy that nobody has decided about.
    return { project, path: null, dirty: true, key: unsavedJournalKey(`${project.id}-${Date.now()}`) };
  });
  if (isOpen) {
    // parseInt stops at the first character that isn't a digit, so a base name like
    // 1700000000000.json gives 1700000000000.
    simpleStore.toast('info', t('The version from {when} is open. Save it to keep it; the newer project file is not changed.', {
      when: momentLabel(Number.parseInt(baseName(file), 10)),
    }));
  }
}

/**
 * Lists the recovery copies found when the page was mounted. The list isn't fetched again while
 * the page stays.
 */
function UnsavedWork() {
  const [copies, setCopies] = useState<RecoveryCopy[]>([]);
  useEffect(() => {
    void recoveryCopies().then(setCopies).catch(faultIn('Recovery copies'));
  }, []);
  // Covers both the time before the answer and an empty answer, so the heading never stands
  // without rows.
  if (!copies.length) return null;
  return (
    <section className="home-card">
      <h2>{t('Unsaved work')}</h2>
      {copies.map((copy) => (
        <div key={copy.key} className="home-card__row">
          <div>
            <strong className="mv-cut" dir="auto">{nameOfCopy(copy)}</strong>
            <p>{t('Saved automatically at {time}', { time: momentLabel(copy.at) })}</p>
          </div>
          <Button onClick={() => void openRecoveryCopy(copy)}>{t('Open')}</Button>
        </div>
      ))}
    </section>
  );
}

/**
 * Versions of the project at the given path. The caller also uses the path as key, so another
 * project starts without the previous one's rows.
 */
function Versions({ project }: { project: string }) {
  const [versions, setVersions] = useState<ProjectVersion[]>();
  useEffect(() => {
    // Turned off by the cleanup below, so that an answer arriving after the project changed or the
    // table went away is dropped.
    let shown = true;
    void invokeMain<ProjectVersion[]>('project:versions', project).catch(faultIn('project:versions', [])).then((list) => { if (shown) setVersions(list); });
    return () => { shown = false; };
  }, [project]);
  // Undefined means that the answer is still to come; an empty list means that there is nothing to
  // show, and gets a sentence of its own.
  if (!versions) return null;
  if (!versions.length) return <p className="mv-hint">{t('This project has no versions yet.')}</p>;
  return (
    <table className="mv-table" aria-label={t('Versions')}>
      <thead><tr><th>{t('Saved')}</th><th><span className="mv-sr">{t('Actions')}</span></th></tr></thead>
      <tbody>
        {versions.map((version, index) => (
          <tr key={version.file}>
            <td>{versionLabel(version.at)}{index === 0 && <span className="mv-hint"> · {t('latest')}</span>}</td>
            <td className="is-end">
              <Button variant="ghost" size="sm" icon="restore" onClick={() => void openVersion(version)}>{t('Open this version')}</Button>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

export function BackupsPage() {
  const { settings: { recent } } = useApp();
  const [chosen, setChosen] = useState<string>();
  // Paths of the projects that the main process has backups for, whether or not they are still in
  // the recent list.
  const [kept, setKept] = useState<readonly string[]>([]);
  useEffect(() => {
    void invokeMain<string[]>('project:backups').catch(faultIn('project:backups', [])).then(setKept);
  }, []);
  // Moved to the trash, or taken off the list.
  const others = kept.filter((path) => !recent.some((row) => row.path === path)).map((path) => ({ path, name: projectNameOf(path) }));
  // The user's choice comes first, then the first recent project, then the first of the others. It
  // stays undefined when all three are missing, and the empty state shows instead.
  const project = chosen ?? recent[0]?.path ?? others[0]?.path;
  const choiceOf = (row: NamedProject) => {
    // Compared with both groups together, since a listed project and a removed one may share a
    // name. Two called "Trip" then read "Trip (place)", each with its own place.
    const place = distinction(row, [...recent, ...others]);
    return { value: row.path, label: place === undefined ? row.name : `${row.name} (${place})` };
  };
  return (
    <>
      <PageHeader title={t('Backups')} text={t('Every save keeps a version. Open an older one to go back; your current project stays as it is.')} />
      <UnsavedWork />
      {project === undefined
        ? <EmptyState icon="history" title={t('No versions yet')} text={t('Versions appear here after you save a project.')} />
        : (
          <section className="home-versions">
            <SelectField
              label={t('Project')}
              options={[
                ...recent.map(choiceOf),
                ...others.map((row) => ({ ...choiceOf(row), group: t('No longer in the list') })),
              ]}
              value={project} onChange={(event) => setChosen(event.target.value)}
            />
            <h2>{t('Versions')}</h2>
            <Versions key={project} project={project} />
          </section>
        )}
    </>
  );
}
