import type { MouseEvent, SyntheticEvent } from 'react';
import { useMemo, useRef } from 'react';
import { flushSync } from 'react-dom';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Marker } from '../../../../src/core/model/clip';
import type { SequenceSettings } from '../../../../src/core/model/sequence';
import type { VirtualListHandle } from '../../../ui';
import { around, Button, ColorPicker, EmptyState, NumberField, SelectField, TextField, Toolbar, VirtualList } from '../../../ui';
import { TimecodeField } from '../../controls';
import { useKeysInTips } from '../../core/keys/commandKeys';
import { useDelete } from '../../core/keys/useDelete';
import { dispatch } from '../../core/registry/commands';
import type { PanelViews } from '../../core/registry/panels';
import { activeSequence, mutate, setPlayhead } from '../../core/store/edits';
import { useSequence } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import '../browse/browse.css';
import { wordTool } from '../browse/wordTool';
import './info.css';

const KINDS: readonly { value: Marker['kind']; label: string }[] = [
  { value: 'comment', label: t('Comment') }, { value: 'chapter', label: t('Chapter') }, { value: 'segmentation', label: t('Segmentation') },
];

const byStart = (markers: readonly Marker[]): Marker[] => markers.toSorted((a, b) => a.start - b.start);

/** One step on a marker of the open sequence, unless it has gone. */
function editMarker(label: string, markerId: string, change: Partial<Marker>): void {
  mutate(label, (_, sequence) => {
    const marker = sequence?.markers.find(({ id }) => id === markerId);
    return marker ? Object.assign(marker, change) : false;
  });
}

const deleteMarker = (markerId: string) => mutate(t('Delete Marker'), (_, sequence) => {
  if (!sequence?.markers.some(({ id }) => id === markerId)) return false;
  sequence.markers = sequence.markers.filter(({ id }) => id !== markerId);
  return true;
});

interface MarkerRowProps {
  marker: Marker;
  settings: SequenceSettings;
  /** The row moves to its new place. */
  onMove(start: number): void;
}

function MarkerRow({ marker: { id, start, duration, name, comment, kind, color }, settings: { timebase, displayFormat }, onMove }: MarkerRowProps) {
  return (
    <div className="markers-row" data-marker={id} role="row" onDoubleClick={() => setPlayhead(start)}>
      <span role="cell" className="is-color">
        <ColorPicker label={t('Marker colour')} value={color} onCommit={(value) => editMarker(t('Marker Colour'), id, { color: value })} />
      </span>
      <span role="cell" className="is-in"><TimecodeField label={t('In')} width={92} rate={timebase} format={displayFormat} value={start} onCommit={onMove} /></span>
      <span role="cell" className="is-duration">
        <NumberField
          label={t('Duration')} width={64} min={0} precision={0} value={duration}
          onCommit={(frames) => editMarker(t('Marker Duration'), id, { duration: Math.round(frames) })}
        />
      </span>
      <span role="cell" className="is-name">
        <TextField
          label={t('Marker name')} hideLabel placeholder={t('Name')} value={name}
          onChange={({ target }) => editMarker(t('Marker Name'), id, { name: target.value })}
        />
      </span>
      <span role="cell" className="is-comment">
        <TextField
          label={t('Marker comment')} hideLabel placeholder={t('Comment')} value={comment}
          onChange={({ target }) => editMarker(t('Marker Comment'), id, { comment: target.value })}
        />
      </span>
      <span role="cell" className="is-type">
        <SelectField
          label={t('Marker type')} hideLabel size="sm" options={KINDS} value={kind}
          onChange={({ target }) => editMarker(t('Marker Type'), id, { kind: target.value as Marker['kind'] })}
        />
      </span>
      <span role="cell" className="is-delete">
        <Button variant="ghost" size="sm" className="mv-btn--icon" aria-label={t('Delete Marker')} tip={t('Delete Marker')} onClick={() => deleteMarker(id)}>×</Button>
      </span>
    </div>
  );
}

const HEADINGS: readonly [column: string, heading: string, isSeen?: false][] = [
  ['color', t('Marker colour'), false], ['in', t('In')], ['duration', t('Duration')], ['name', t('Name')], ['comment', t('Comment')], ['type', t('Type')],
  ['delete', t('Delete Marker'), false],
];

function MarkerList({ markers, settings }: { markers: readonly Marker[]; settings: SequenceSettings }) {
  const list = useRef<VirtualListHandle>(null);
  const sorted = useMemo(() => byStart(markers), [markers]);
  const move = (id: string, start: number) => {
    const row = `[data-marker="${id}"]`;
    const isTyping = document.activeElement?.closest(row);
    flushSync(() => editMarker(t('Move Marker'), id, { start }));
    if (document.querySelector(row)) return;
    // The row left what is drawn: the list follows it, and so does whoever still types in it.
    list.current?.reveal(byStart(activeSequence()?.markers ?? []).findIndex((marker) => marker.id === id));
    if (isTyping) document.querySelector<HTMLElement>(`${row} .is-in input`)?.focus();
  };
  return (
    <VirtualList
      handle={list} count={sorted.length} role="table" aria-label={t('Markers')} aria-rowcount={sorted.length + 1}
      head={(
        <div className="markers-row markers-head" role="row">
          {HEADINGS.map(([column, heading, isSeen]) => (
            <span key={column} role="columnheader" className={`is-${column}`}>{isSeen === false ? <span className="mv-sr">{heading}</span> : heading}</span>
          ))}
        </div>
      )}
    >
      {(index) => {
        const marker = sorted[index];
        return marker && <MarkerRow key={marker.id} marker={marker} settings={settings} onMove={(start) => move(marker.id, start)} />;
      }}
    </VirtualList>
  );
}

const tool = (command: string, label: string) => wordTool(label, () => void dispatch(command));

/** The id of the marker in whose row something happened. */
const markerOf = (event: SyntheticEvent): string | undefined => around(event, '[data-marker]')?.dataset.marker;

/** Opens the menu of what was clicked. Commands for a marker are there while the playhead is on one. */
function openMenu(event: MouseEvent): void {
  const markerId = markerOf(event);
  const marker = activeSequence()?.markers.find(({ id }) => id === markerId);
  if (marker) setPlayhead(marker.start);
  openContextMenu('markers-panel', event, { markerId });
}

/** The markers of the open sequence in a list that can be written into. */
function MarkersPanel() {
  const sequence = useSequence();
  const withKeys = useKeysInTips();
  const used = useRef<string>(undefined);
  const follow = (event: SyntheticEvent) => { used.current = markerOf(event); };
  // The marker whose row was used last, also once that has gone.
  useDelete(['markers'], () => {
    if (used.current === undefined) return false;
    deleteMarker(used.current);
    return true;
  });
  if (!sequence) return <EmptyState icon="marker" title={t('No sequence open')} />;
  const { markers, settings } = sequence;
  return (
    <div className="browse" onContextMenu={openMenu} onPointerDownCapture={follow} onFocusCapture={follow}>
      <Toolbar
        label={t('Markers')} className="info-tools" items={[
          tool('markers.addMarker', withKeys(t('Add Marker (M)'), 'markers.addMarker')), tool('markers.addChapterMarker', t('Add Chapter')), tool('markers.clearAllMarkers', t('Clear All')),
        ]}
      />
      {markers.length === 0
        ? <EmptyState icon="marker" title={t('No markers')} text={t('Press M to add one at the playhead.')} />
        : <MarkerList markers={markers} settings={settings} />}
    </div>
  );
}

export default { markers: MarkersPanel } satisfies PanelViews;
