import { useEffect, useMemo, useState } from 'react';
import type { KeyboardEvent, MouseEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { soundSource } from '../../audio/mix/mixGraph';
import { formatTime } from '../../bridge/formatTime';
import { addItem } from '../../model/simple/addItem';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { LONGEST_EFFECT } from '../../model/simple/soundRoom';
import { around, Button, EmptyState, Icon, ListBox, PanelHeader, SegmentedControl, Spinner } from '../../ui';
import { addAndSelect } from '../editing/addToTimeline';
import { setDragData } from '../editing/dragData';
import { importPaths } from '../editing/importPaths';
import { frameToAddAt } from '../editing/showInPlayer';
import { stopPlayback } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import type { BuiltInSound } from './builtInAudio';
import { useBuiltInAudio } from './builtInAudio';
import { importDialog } from './importDialog';
import type { HeardFile } from './listenTo';
import { mediaItemsOf, mediaKindOf } from './mediaItems';
import { SoundPreview } from './SoundPreview';
import { useFileDelete } from './useFileDelete';

type Source = 'imported' | 'music' | 'sounds';

interface Row extends BuiltInSound {
  /** Of the project; built-in sounds have none. */
  itemId?: string;
}

const itemWith = (path: string) => {
  const { project } = simpleStore.get();
  return project ? mediaItemsOf(project).find(({ media }) => media.path === path) : undefined;
};

/** What of a file the film would play. */
function heardFile(path: string): HeardFile {
  const { path: own = path, channels: { speakers } } = soundSource({}, itemWith(path));
  return { path: own, speakers };
}

/**
 * Puts a sound where the playhead stands, and into the project first when it isn't there yet. Music for a film that was watched to its end
 * begins with it, as the film does when it is played again: behind the last picture it would be heard in black.
 */
async function addAtPlayhead(path: string): Promise<void> {
  const { opening } = simpleStore;
  const frame = frameToAddAt();
  if (!itemWith(path)) await importPaths([path]);
  const item = simpleStore.opening === opening && itemWith(path);
  if (!item) return;
  addAndSelect(t('Add music'), (project) => {
    const isBehind = frame >= filmLength(seqOf(project)) && item.media.durationSeconds > LONGEST_EFFECT;
    return addItem(project, item, { frame: isBehind ? 0 : frame });
  });
}

/** Milliseconds after which waiting is worth a word. */
const PATIENCE = 400;

function BeingMade() {
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), PATIENCE);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="library-empty" role="status">
      {isLong && <div className="mv-empty"><Spinner size={28} /><span>{t('The music and sounds are being made. That happens only once.')}</span></div>}
    </div>
  );
}

/** Songs and sounds: the person's own, and those that come with the program. */
export function AudioPanel() {
  const project = useStore((state) => state.project);
  const builtIn = useBuiltInAudio();
  const [chosen, setSource] = useState<Source>('imported');
  const [selected, setSelected] = useState('');
  const [heard, setHeard] = useState<Row>();
  useFileDelete();
  const imported = useMemo(() => (project ? mediaItemsOf(project) : []).filter((item) => mediaKindOf(item) === 'audio')
    .map(({ id, name, media: { path, durationSeconds } }): Row => ({ path, name, seconds: durationSeconds, itemId: id })), [project]);
  const hasMusic = builtIn?.music.length !== 0;
  const source = chosen === 'music' && !hasMusic ? 'imported' : chosen;
  const rows: readonly Row[] | undefined = source === 'imported' ? imported : builtIn?.[source];

  const press = (row: Row, event: MouseEvent | KeyboardEvent) => {
    setSelected(row.path);
    // The Space key, or a press on the row's own button, which isn't one of the page: rows hold no controls.
    if ('key' in event || around(event, '.library-listen')) {
      stopPlayback();
      setHeard(heard?.path === row.path ? undefined : row);
    }
  };
  const open = ({ path }: Row) => {
    setHeard(undefined);
    void addAtPlayhead(path);
  };
  return (
    <>
      <PanelHeader title={t('Audio')}><Button size="sm" onClick={() => void importDialog()}>{t('Import…')}</Button></PanelHeader>
      <SegmentedControl<Source>
        label={t('Show')} value={source} onChange={setSource}
        options={[
          { value: 'imported', label: t('Imported') },
          ...hasMusic ? [{ value: 'music' as const, label: t('Music') }] : [],
          { value: 'sounds', label: t('Sounds') },
        ]}
      />
      {!rows && <BeingMade />}
      {rows?.length === 0 && (
        <div className="library-empty">
          <EmptyState icon="music" title={source === 'imported' ? t('Import a song or a sound to use it.') : t('Nothing here yet.')} />
        </div>
      )}
      {rows && rows.length > 0 && (
        <div className="library-list">
          <ListBox
            label={t('Audio')} className="mv-list--rows" items={rows} keyOf={({ path }) => path} isSelected={({ path }) => path === selected}
            tipOf={({ name }) => t('Double-click to add {name}', { name })} onPress={press} onOpen={open}
            onDrag={({ itemId, path }, event) => (itemId ? setDragData(event, 'item', itemId) : setDragData(event, 'path', path))}
          >
            {({ path, name, seconds }, { at }) => (
              <>
                <span className="library-listen" data-tip={heard?.path === path ? t('Stop') : t('Listen')}>
                  <Icon name={heard?.path === path ? 'pause' : at ? 'play' : source === 'sounds' ? 'wave' : 'music'} />
                </span>
                <span className="mv-cut" dir="auto">{name}</span>
                {/* A click lasts longer than nothing. */}
                <span className="library-length">{formatTime(Math.max(1, seconds))}</span>
              </>
            )}
          </ListBox>
        </div>
      )}
      {source === 'music' && <p className="mv-hint">{t('These tracks are licensed for your videos, also when you publish them.')}</p>}
      {heard && <SoundPreview {...heardFile(heard.path)} seconds={heard.seconds} onEnd={() => setHeard(undefined)} />}
    </>
  );
}
