/*
 * Lists ready-made templates and the project's own titles as one searchable run of cards. Clicking
 * a template adds a new title at the playhead, whereas clicking a title of the project opens that
 * very title for editing. Both then call `onChosen`, with which the owner of the tab replaces the
 * cards by the title's controls. Cards can also be dragged, carrying the id of a template or of a
 * project item. The search text lives here, but the filter belongs to the owner.
 */
import { useState } from 'react';
import type { MouseEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic } from '../../../../src/core/model/graphics';
import type { GraphicTemplate } from '../../../model/titles/templates';
import { graphicFromTemplate, graphicTemplates } from '../../../model/titles/templates';
import { Button, SearchField, SelectField, takeSecondPress, useElementSize, VirtualList } from '../../../ui';
import { setDragData } from '../../core/dragData';
import { activeSequence } from '../../core/store/edits';
import { selectClips } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import { openDialog } from '../../core/store/windows';
import { addGraphicAtPlayhead } from './addGraphic';
import { TitleThumbnail } from './TitleThumbnail';

/**
 * 'local' leaves out the project's titles and 'mine' the templates. 'all' matches neither test, so
 * both are listed.
 */
const FILTERS = [{ value: 'all', label: t('All') }, { value: 'local', label: t('Local Templates') }, { value: 'mine', label: t('My Templates') }];

/** Pixels between cards, and from one to the next where they are narrowest. */
const [GAP, STEP] = [6, 136];

/** Edits a title of the project, on the first clip that shows it. */
function pickGraphic({ id: documentId }: Graphic): void {
  const { items } = getState().project;
  // Goes through the video tracks in order and takes the first clip whose item points to this
  // title. A title that is on no track of the active sequence gives no clip.
  const clip = activeSequence()?.videoTracks.flatMap(({ clips }) => clips).find(({ itemId = '' }) => items[itemId]?.graphicId === documentId);
  // Without a clip the selection stays as it was, and the title is still opened for editing below.
  if (clip) selectClips([clip.id]);
  // Must come after `selectClips`: `overClips` records the selection as it stands once the title's
  // clip has been selected.
  set(({ selection }) => ({ graphicsTarget: { clipId: clip?.id ?? '', documentId, overClips: selection.clipIds } }));
}

export interface BrowseTabProps {
  /** Which titles are listed. Kept by whoever shows the tab: it goes whenever a title is chosen. */
  filter: string;
  onFilter: (filter: string) => void;
  onChosen: () => void;
}

/** Titles to begin with, and those of the project. */
export function BrowseTab({ filter, onFilter, onChosen }: BrowseTabProps) {
  // Local state, so the search starts afresh when the tab is mounted again.
  const [search, setSearch] = useState('');
  const graphics = useApp(({ project }) => project.graphics);
  const items = useApp(({ project }) => project.items);
  // Looks up a title's item by graphic id, once for all cards instead of once per card. If several
  // items share a title, the last one counts.
  const itemOf = new Map(Object.values(items).map((item) => [item.graphicId, item]));
  // People name what stands in the project; a template has its name there too.
  const nameOf = ({ id, name }: Graphic) => itemOf.get(id)?.name ?? name;
  // Without a sequence, thumbnails are laid out for a frame of 1920 by 1080.
  const { frameWidth = 1920, frameHeight = 1080 } = useSequence()?.settings ?? {};
  // Ignores case. An empty search matches everything, as every string includes the empty one.
  const matches = (text: string) => text.toLowerCase().includes(search.toLowerCase());
  // Name and category are searched as one text, so a category's name finds all its templates.
  const templates = filter === 'mine' ? [] : graphicTemplates.filter(({ name, category }) => matches(`${name} ${category}`));
  const own = filter === 'local' ? [] : Object.values(graphics).filter((graphic) => matches(nameOf(graphic)));
  const [area, { width }] = useElementSize();
  // The title's controls take the place of the cards, and many double-click these.
  const showTitle = ({ nativeEvent }: MouseEvent) => {
    takeSecondPress(nativeEvent);
    onChosen();
  };
  // The controls are shown only if the title was really added; otherwise the cards stay.
  const templateCard = (template: GraphicTemplate) => (
    <button
      key={template.id} type="button" className="gfx-card" draggable data-tip={`${template.category} · ${template.duration}s`}
      onDragStart={(event) => setDragData(event, 'template', template.id)}
      onClick={(event) => { if (addGraphicAtPlayhead(template)) showTitle(event); }}
    >
      <TitleThumbnail graphicOf={() => graphicFromTemplate(template, frameWidth, frameHeight)} />
      <strong className="mv-cut">{template.name}</strong>
      <small className="mv-cut">{template.category}</small>
    </button>
  );
  // Draggable only when an item holds the title, since the drag carries the item's id. That is
  // what allows the `!` in `onDragStart`.
  const ownCard = (graphic: Graphic) => (
    <button
      key={graphic.id} type="button" className="gfx-card" draggable={itemOf.has(graphic.id)} data-tip={t('A graphic in this project')}
      onDragStart={(event) => setDragData(event, 'item', itemOf.get(graphic.id)!.id)}
      onClick={(event) => { pickGraphic(graphic); showTitle(event); }}
    >
      <TitleThumbnail graphicOf={() => graphic} />
      <strong className="mv-cut" dir="auto">{nameOf(graphic)}</strong>
      <small className="mv-cut">{t('My Templates · {count, plural, one {# layer} other {# layers}}', { count: graphic.layers.length })}</small>
    </button>
  );
  // The list waits for a measured width. Columns come from the width plus one gap, as the last
  // card has none after it: 402 pixels give 408 / 136 = 3 columns, 401 give 2, and there is always
  // at least one. Templates come first in the shared index: with 12 of them, index 14 is the
  // project's third title.
  return (
    <>
      <div className="gfx-line is-bar">
        <SearchField label={t('Search templates')} placeholder={t('Search templates…')} value={search} onChange={({ target }) => setSearch(target.value)} />
        <SelectField label={t('Filter')} hideLabel size="sm" options={FILTERS} value={filter} onChange={({ target }) => onFilter(target.value)} />
      </div>
      {/* Captions from speech are titles: an hour of talk has a thousand. */}
      <div className="gfx-cards" ref={area}>
        {width > 0 && (
          <VirtualList count={templates.length + own.length} columns={Math.max(1, Math.floor((width + GAP) / STEP))}>
            {(index) => (index < templates.length ? templateCard(templates[index]!) : ownCard(own[index - templates.length]!))}
          </VirtualList>
        )}
      </div>
      <div className="gfx-foot">
        <Button size="sm" onClick={() => openDialog('install-graphics-template')}><span className="mv-cut">{t('Install Motion Graphics Template…')}</span></Button>
        <Button size="sm" onClick={() => openDialog('export-graphics-template')}><span className="mv-cut">{t('Export As Template…')}</span></Button>
      </div>
    </>
  );
}
