/*
 * Stacks the notices about the whole project above the work area: traces of the advanced editor,
 * missing files, a damaged file, an outgrown background, and files being prepared or still to
 * prepare for the preview. Each bar depends on its own condition, so several can be there at once.
 * Project and missing files come from the app's store, while damaged files and running
 * preparations come from two small stores of their own, read through useSyncExternalStore. A file
 * moves from the "Prepare" bar to the progress bar as soon as its path is listed as under way.
 */
import { useMemo, useSyncExternalStore } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { filmsOf } from '../../model/housekeeping/firstFilm';
import { seqOf } from '../../model/simple/lanes';
import { advancedEdited } from '../../model/simple/project';
import { containsSequence } from '../../model/timeline/items';
import { Button, InfoBar, ProgressBar } from '../../ui';
import { placedItemIds } from '../library/mediaItems';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { OutgrownBackgroundBar } from '../tools/RemoveBackgroundBox';
import type { FileToPrepare } from './prepareProxy';
import { filesToPrepare, preparing, prepareProxy } from './prepareProxy';
import { damagedFiles } from './useMissingFiles';

/** What there is to prepare: the first of so many files. */
function wordsFor({ name, reason }: FileToPrepare, n: number): string {
  // With several files the name and reason of the first would mislead, since the others may
  // differ, so only the count is given.
  if (n > 1) return t('{n} files have to be prepared once for the preview. The finished video uses the originals.', { n });
  return reason === 'codec'
    ? t('{name} has to be prepared once for the preview. The finished video uses the original.', { name })
    : t('{name} is very large. Prepare a lighter copy for smooth editing; the original is used for export.', { name });
}

/** What the advanced editor has changed for this one. It may have made more films, or looked into a part of one: all else would seem to be gone. */
function AdvancedBar({ project }: { project: Project }) {
  const films = useMemo(() => filmsOf(project), [project]);
  const { id: openId, name } = seqOf(project);
  // Looks for another film that has the open sequence inside it. If there is one, its warning
  // replaces the notes below, and its button opens that containing film.
  const film = films.find(({ id }) => id !== openId && containsSequence(project, id, openId));
  if (film) {
    return (
      <InfoBar tone="warning" role="status" actions={<Button size="sm" onClick={() => simpleStore.showFilm(film.id)}>{t('Show the whole film')}</Button>}>
        {t('This is "{part}", a part of "{film}". Only this part plays and is exported.', { part: name, film: film.name })}
      </InfoBar>
    );
  }
  // Both notes can apply together and are then joined into one bar. With neither, the result is
  // false, which React draws as nothing.
  const notes = [
    ...advancedEdited(project) ? [t('This project was edited in Advanced mode. Gaps in its main track stay.')] : [],
    ...films.length > 1 ? [t('This is "{name}", one of {n} films in this project. Choose another one in Advanced mode.', { name, n: films.length })] : [],
  ];
  return notes.length > 0 && <InfoBar>{notes.join(' ')}</InfoBar>;
}

/** Lines about the whole project: what the person should know or do. */
export function InfoBars({ onFindMissing }: { onFindMissing(): void }) {
  const project = useStore((state) => state.project);
  const items = project?.items;
  // The ids of the items placed in the film, handed to filesToPrepare together with the items
  // themselves.
  const placed = project ? placedItemIds(project) : undefined;
  const missing = useStore((state) => state.missing);
  // Only the first damaged file is named; the next one gets its turn when that one leaves the
  // list.
  const { paths: [damaged] } = useSyncExternalStore(damagedFiles.subscribe, damagedFiles.get);
  const { paths: underWay, done } = useSyncExternalStore(preparing.subscribe, preparing.get);
  // Files already being prepared are left out so that the button can't start them twice, and
  // missing ones because there is nothing to read. Both lists are therefore among the
  // dependencies.
  const waiting = useMemo(
    () => filesToPrepare(items ?? {}, placed).filter(({ path }) => !underWay.includes(path) && !missing.includes(path)),
    [items, placed, underWay, missing],
  );
  // Undefined when nothing waits, which also hides the bar. The button starts every waiting file,
  // not just this first one.
  const [first] = waiting;
  // The first path is the one named, and the rest are counted: three under way read as "2 more to
  // come". With none, this is undefined and no bar is drawn.
  const making = underWay[0] && (underWay.length === 1
    ? t('Preparing {name}…', { name: baseName(underWay[0]) })
    : t('Preparing {name}, {n} more to come…', { name: baseName(underWay[0]), n: underWay.length - 1 }));
  return (
    <>
      {project && <AdvancedBar project={project} />}
      {missing.length > 0 && (
        <InfoBar tone="danger" role="alert" actions={<Button size="sm" onClick={onFindMissing}>{t('Find files…')}</Button>}>
          {t(
            '{n, plural, one {# file is missing. It was moved, renamed or is on a drive that is not connected.} other {# files are missing. They were moved, renamed or are on a drive that is not connected.}}',
            { n: missing.length },
          )}
        </InfoBar>
      )}
      {damaged !== undefined && (
        <InfoBar tone="danger" role="alert">{t('{file} gives no picture. Replace it, or take it out of the film.', { file: baseName(damaged) })}</InfoBar>
      )}
      {project && <OutgrownBackgroundBar project={project} />}
      {making && (
        <InfoBar role="status" actions={<div className="editor-preparing"><ProgressBar label={making} value={done} /></div>}>{making}</InfoBar>
      )}
      {first && (
        <InfoBar
          role="status"
          actions={<Button size="sm" onClick={() => { for (const file of waiting) void prepareProxy(file); }}>{t('Prepare')}</Button>}
        >
          {wordsFor(first, waiting.length)}
        </InfoBar>
      )}
    </>
  );
}
