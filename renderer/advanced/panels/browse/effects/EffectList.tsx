/*
 * Draws a list of effects, transitions and presets, and turns what is done to a row into an
 * action. A press goes to applyEntry, but only the first of a double-click, so that nothing is
 * applied twice. The context menu depends on the type of the row, and dragging carries id, kind
 * and whether it is a transition. Presets cannot be dragged.
 */
import type { ReactNode } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { EditorIcon, isFirstPress, ListBox } from '../../../../ui';
import { setDragData } from '../../../core/dragData';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import { applyEntry } from './applyEntry';
import type { Entry } from './entries';
import { isAccelerated } from './entries';

const ICONS = { video: 'video', audio: 'audio' } as const;

function EffectListItem({ entry, isDefault }: { entry: Entry; isDefault: boolean }): ReactNode {
  return (
    <>
      <EditorIcon name={entry.type === 'preset' ? 'star' : ICONS[entry.kind]} size={12} />
      <span className="mv-cut" dir="auto">{entry.name}</span>
      {isDefault && <small>{t('default')}</small>}
      {!isAccelerated(entry) && <small data-tip={t('GPU only: the software renderer passes this effect through')}>GPU</small>}
    </>
  );
}

/** Effects and transitions: a click applies one. */
export function EffectList({ label, entries }: { label: string; entries: readonly Entry[] }) {
  // Both defaults are compared with the id of a transition, so a video and an audio transition can
  // carry the mark at once.
  const { videoEffectId, audioEffectId } = useApp((state) => state.transitionDefaults);
  return (
    <ListBox
      label={label} className="mv-list--rows effects-list" items={entries} keyOf={({ type, id }) => `${type} ${id}`}
      tipOf={({ name }) => t('Double-click to apply {name}', { name })}
      onPress={(entry, event) => { if (isFirstPress(event)) applyEntry(entry); }}
      onMenu={({ type, id }, clientX, clientY) => {
        // The list hands over coordinates, not an event, so this stands in for one, with a
        // preventDefault that does nothing.
        const place = { clientX, clientY, preventDefault: () => undefined };
        if (type === 'preset') openContextMenu('effect-preset', place, { presetId: id });
        else openContextMenu('effects-panel', place, {});
      }}
      onDrag={({ type, id, kind }, event) => (
        type === 'preset' ? event.preventDefault() : setDragData(event, 'effect', { id, kind, transition: type === 'transition' })
      )}
    >
      {(entry) => <EffectListItem entry={entry} isDefault={entry.type === 'transition' && [videoEffectId, audioEffectId].includes(entry.id)} />}
    </ListBox>
  );
}
