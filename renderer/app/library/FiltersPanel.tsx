import { useMemo, useState } from 'react';
import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { FX, setFx } from '../../model/simple/fx';
import { seqOf } from '../../model/simple/lanes';
import { getLook, setLook } from '../../model/simple/look';
import { LOOKS } from '../../model/simple/looks';
import { Button, isFirstPress, PanelHeader, SegmentedControl, Tile } from '../../ui';
import { commitOnClip, commitOnOthers } from '../editing/clipSteps';
import { setDragData } from '../editing/dragData';
import { showClip } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { FilmPicture } from './FilmPicture';
import { EFFECT_PREVIEW_FILTERS, lookPreviewFilter } from './previewFilters';
import { shotOf } from './shots';
import { TileList } from './TileList';

type Shown = 'looks' | 'effects';

/** The first selected clip that shows a file's picture. */
function chosenClip({ project, selection }: Pick<SimpleState, 'project' | 'selection'>): Clip | undefined {
  if (!project || selection.length === 0) return undefined;
  const pictures = new Map(seqOf(project).videoTracks.flatMap(({ clips }) => clips.map((clip) => [clip.id, clip])));
  const id = selection.find((each) => {
    const clip = pictures.get(each);
    return clip !== undefined && project.items[clip.itemId ?? '']?.kind !== 'graphic';
  });
  return pictures.get(id ?? '');
}

/** Does something with the chosen clip, and shows it. */
function withChosen(act: (clipId: string) => void): void {
  const chosen = chosenClip(simpleStore.get());
  if (!chosen) {
    // Somebody may have selected a title or a song.
    const { length } = simpleStore.get().selection;
    simpleStore.toast('info', length > 0 ? t('Select a clip with video first.') : t('Select a clip in the timeline first.'));
    return;
  }
  act(chosen.id);
  showClip(chosen.id);
}

const applyLook = (id: string) => withChosen((clipId) => commitOnClip(clipId, t('Apply look'), (clip) => setLook(clip, id)));

const toggleEffect = ({ id, on }: (typeof FX)[number]) =>
  withChosen((clipId) => commitOnClip(clipId, t('Apply effect'), (clip) => setFx(clip, id, !on(clip))));

const applyToAll = (shown: Shown) => withChosen((clipId) => commitOnOthers(clipId, t('Apply to all clips'), (clip, chosen) => {
  const look = getLook(chosen);
  if (shown === 'looks') setLook(clip, look.id, look.strength);
  else for (const { id, on } of FX) setFx(clip, id, on(chosen));
}));

/** Looks and effects, shown on the chosen clip or on the film. */
export function FiltersPanel() {
  const project = useStore((state) => state.project);
  const selection = useStore((state) => state.selection);
  const [shown, setShown] = useState<Shown>('looks');
  const chosen = useMemo(() => chosenClip({ project, selection }), [project, selection]);
  const look = chosen ? getLook(chosen).id : 'none';
  return (
    <>
      <PanelHeader title={t('Filters')}>
        <Button size="sm" variant="ghost" disabled={!chosen} onClick={() => applyToAll(shown)}>{t('Apply to all clips')}</Button>
      </PanelHeader>
      <SegmentedControl<Shown>
        label={t('Show')} options={[{ value: 'looks', label: t('Looks') }, { value: 'effects', label: t('Effects') }]}
        value={shown} onChange={setShown}
      />
      {!chosen && <p className="mv-hint">{t('Select a clip in the timeline, then click a look or an effect. You can also drag one onto a clip.')}</p>}
      <FilmPicture shot={project && chosen ? shotOf(project, chosen, 0.5) : undefined}>
        {shown === 'looks'
          ? (
            <TileList
              label={t('Looks')} items={LOOKS} keyOf={({ id }) => id} isSelected={({ id }) => id === look} small
              onPress={({ id }) => applyLook(id)} onDrag={({ id }, event) => setDragData(event, 'look', `look:${id}`)}
            >
              {({ id, name }) => (
                <Tile name={translateValue(name)}><i className="library-picture" style={{ filter: lookPreviewFilter(id) }} /></Tile>
              )}
            </TileList>
          )
          : (
            <TileList
              label={t('Effects')} items={FX} keyOf={({ id }) => id} isSelected={({ on }) => chosen !== undefined && on(chosen)}
              onPress={(effect, event) => { if (isFirstPress(event)) toggleEffect(effect); }}
              onDrag={({ id }, event) => setDragData(event, 'look', `fx:${id}`)}
            >
              {({ id, name }) => (
                <Tile name={translateValue(name)} className={`is-${id}`}>
                  <i className="library-picture" style={{ filter: EFFECT_PREVIEW_FILTERS[id] }} />
                </Tile>
              )}
            </TileList>
          )}
      </FilmPicture>
    </>
  );
}
