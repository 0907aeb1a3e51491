import { memo, useMemo, useRef } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { clipById } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { IconButton, Slider, Toolbar } from '../../ui';
import {
  addTitleAtPlayhead, clipsToSplit, deleteSelection, duplicateSelection, splitAtPlayhead, toggleCropping,
} from '../editing/commands';
import { sendEditorEvent } from '../editing/events';
import { croppedClip } from '../player/croppedClip';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { sliderToZoom, ZOOM_STEP, zoomBy, zoomToFit, zoomToSlider } from './zoom';

const canSplit = (state: SimpleState): boolean => clipsToSplit(state).length > 0;

const ZoomSlider = memo(() => {
  const zoom = useStore((state) => state.zoom);
  /** Before the hand took the slider. */
  const before = useRef(zoom);
  const change = (position: number | null) => simpleStore.set({ zoom: position === null ? before.current : sliderToZoom(position) });
  return (
    <div className="timeline-zoom" onPointerDown={() => { before.current = zoom; }}>
      <Slider label={t('Zoom')} min={0} max={100} value={Math.round(zoomToSlider(zoom))} onPreview={change} onCommit={change} />
    </div>
  );
});

/** The tools over the lanes. */
export const TimelineToolbar = memo(({ onVoiceOver }: { onVoiceOver(): void }) => {
  const project = useStore((state) => state.project);
  const selection = useStore((state) => state.selection);
  const crop = useStore((state) => state.crop);
  const snap = useStore((state) => state.snap);
  const splits = useStore(canSplit);
  const selected = useMemo(
    () => (project ? selection.flatMap((id) => clipById(seqOf(project), id) ?? []) : []), [project, selection],
  );
  const hasPicture = croppedClip({ crop: true, project, selection }) !== undefined;
  const hasSound = selected.some(({ kind }) => kind === 'audio');
  const none = selected.length === 0;
  return (
    <Toolbar
      label={t('Timeline tools')}
      items={[
        { label: t('Split'), icon: 'scissors', tip: t('Split at the playhead (S)'), keys: 'S', disabled: !splits, run: splitAtPlayhead },
        {
          label: t('Delete'), icon: 'trash', tip: t('Delete (Del), Shift+Del closes the gap'), keys: t('Del'), disabled: none,
          run: () => deleteSelection(),
        },
        { label: t('Duplicate'), icon: 'copy', tip: t('Duplicate (Ctrl+D)'), keys: t('Ctrl+D'), disabled: none, run: duplicateSelection },
        null,
        {
          label: t('Crop'), icon: 'crop', tip: t('Crop (C)'), keys: 'C', disabled: !hasPicture, pressed: crop, once: true,
          run: toggleCropping,
        },
        {
          label: t('Speed'), icon: 'speed', tip: t('Speed (R)'), keys: 'R', disabled: !hasPicture && !hasSound,
          run: () => sendEditorEvent('vyk:tab', 'speed'),
        },
        { label: t('Text'), icon: 'text', tip: t('Add text (T)'), keys: 'T', once: true, run: () => addTitleAtPlayhead(), marks: { 'data-coach': 'text' } },
        { label: t('Voice-over'), icon: 'mic', tip: t('Record a voice-over'), run: onVoiceOver },
        'space',
        {
          label: snap ? t('Snap on') : t('Snap off'), icon: 'magnet', tip: t('Snap (N)'), keys: 'N', pressed: snap,
          run: () => simpleStore.set({ snap: !snap }),
        },
        null,
        { key: 'out', control: <IconButton icon="zoom-out" iconSize={16} label={t('Zoom out (Ctrl+−)')} onClick={() => zoomBy(1 / ZOOM_STEP)} /> },
        { key: 'zoom', control: <ZoomSlider /> },
        { key: 'in', control: <IconButton icon="zoom-in" iconSize={16} label={t('Zoom in (Ctrl++)')} onClick={() => zoomBy(ZOOM_STEP)} /> },
        { key: 'fit', control: <IconButton icon="fit-width" iconSize={16} label={t('Fit the whole video (Shift+Z)')} onClick={() => zoomToFit()} /> },
      ]}
    />
  );
});
