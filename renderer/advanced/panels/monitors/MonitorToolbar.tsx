/*
 * Builds the row of controls of one monitor: what it shows, zoom, gang, resolution, display mode,
 * safe margins and, for the program, the comparison. Settings come out of the store's monitor
 * state and go back by changeMonitor, so the toolbar keeps no state of its own and monitors that
 * read the same settings change together. The source monitor begins with a list of opened clips,
 * whose choice goes through openInSource or changeSource; the others begin with the name of the
 * sequence. Controls built here by hand also carry a menu entry that does the same as the button.
 */
import { useMemo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ToolbarProps } from '../../../ui';
import { Button, EditorIcon, SelectField, Toolbar } from '../../../ui';
import { toolbarChoice } from '../../controls';
import { openInSource } from '../../core/project/openInSource';
import { comparisonModes, monitorDisplayModes, playbackResolutionLabels } from '../../core/state/monitorChoices';
import type { MonitorSettings } from '../../core/state/monitors';
import { playsIn } from '../../core/state/monitors';
import { getState } from '../../core/store/store';
import { useApp, useSequence } from '../../core/store/useApp';
import { isPlaying, stop } from '../../media/transport';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';
import { changeMonitor, changeSource } from '../../core/store/monitors';

/** Parts of the area that the picture takes. */
export const MONITOR_ZOOM_LEVELS = [0.1, 0.25, 0.5, 0.75, 1, 2, 4];

/**
 * Values are strings because a select field deals in strings: 0.25 becomes the value '0.25' with
 * the label '25%'. The word 'fit' stands first and has no number.
 */
const ZOOMS = [{ value: 'fit', label: t('Fit{monitor}', { monitor: null }) }, ...MONITOR_ZOOM_LEVELS.map((zoom) => ({ value: String(zoom), label: `${zoom * 100}%` }))];

type Item = ToolbarProps['items'][number];

/**
 * An empty id means "(no clip)": the playhead and the marks are reset with the item, since they
 * belonged to it.
 */
function chooseSource(itemId: string): void {
  // Playback of the source ends before its item changes; a program that plays is left running.
  if (isPlaying('source')) stop();
  if (itemId) openInSource(itemId);
  else changeSource({ itemId: null, playhead: 0, clipMarks: null });
}

/** The clips that were opened, with the one that is shown. */
function SourceClips() {
  const itemId = useApp((state) => state.source.itemId);
  const openItemIds = useApp((state) => state.source.openItemIds);
  const items = useApp((state) => state.project.items);
  const options = useMemo(() => {
    // The shown item goes first if the list of opened ones lacks it: with 'a' and 'b' open and 'c'
    // shown, the ids are c, a, b. Without that, the field would have a value that none of its
    // options has.
    const ids = itemId === null || openItemIds.includes(itemId) ? openItemIds : [itemId, ...openItemIds];
    // Some may have gone from the project, and come back by Redo.
    return [{ value: '', label: t('(no clip)') }, ...ids.flatMap((id) => (items[id] ? { value: id, label: items[id].name } : []))];
  }, [itemId, openItemIds, items]);
  return (
    <SelectField
      label={t('Source clip')} hideLabel size="sm" className="monitor-clips" options={options} value={items[itemId ?? ''] ? itemId! : ''}
      onChange={({ target }) => chooseSource(target.value)}
    />
  );
}

function SequenceName() {
  const name = useSequence()?.name;
  return <b className="mv-cut" dir="auto">{name}</b>;
}

/** Takes the frame under the playhead as the one to compare others with. */
const setReference = () => changeMonitor({ referenceFrame: getState().playhead });

/**
 * Gives the choice of comparison, and a button to set the reference frame while a comparison is
 * on. The spread of an empty list leaves no gap in the toolbar when it is off.
 */
const comparisonTools = (comparison: MonitorSettings['comparison']): Item[] => [
  toolbarChoice({
    label: t('Comparison View'), value: comparison, width: 132, choose: (value) => changeMonitor({ comparison: value }),
    options: comparisonModes.map(({ value, label }) => ({ value, label: value === 'off' ? t('Comparison: Off') : label })),
  }),
  ...comparison === 'off' ? [] : [{
    key: 'reference',
    control: <Button variant="ghost" size="sm" tip={t('Use the current frame as the reference')} onClick={setReference}>{t('Set Reference')}</Button>,
    menu: [{ label: t('Set Reference'), run: setReference }],
  }],
];

/** What the monitor shows, and how. */
export function MonitorToolbar({ kind }: { kind: MonitorKind }) {
  // What isn't named here stays in monitor: the comparison and both resolutions are read from it
  // below.
  const { zoom, gang, displayMode, safeMargins, ...monitor } = useApp((state) => state.monitor);
  const plays = useApp(({ playback }) => playsIn(targetOf(kind), playback));
  // Playing and paused monitors have a resolution each. The same key is used to read the value and
  // to write the choice, so a choice made during playback leaves the paused one alone.
  const resolution = plays ? 'playbackResolution' : 'pausedResolution';
  const gangTip = t('Gang Source and Program — move one playhead and the other follows');
  return (
    <Toolbar
      className="monitor-tools" label={t('Monitor')} items={[
        { key: 'name', control: kind === 'source' ? <SourceClips /> : <SequenceName />, keep: true },
        'space',
        toolbarChoice({
          label: t('Zoom level'), options: ZOOMS, value: String(zoom), width: 72,
          // Turns the option back into what the state holds: 'fit' stays a word, '0.5' becomes the
          // number 0.5.
          choose: (value) => changeMonitor({ zoom: value === 'fit' ? value : Number(value) }),
        }),
        {
          key: 'gang',
          control: (
            <Button variant="ghost" size="sm" className="mv-btn--icon" pressed={gang} aria-label={t('Gang')} tip={gangTip} onClick={() => changeMonitor({ gang: !gang })}>
              <EditorIcon name="link" />
            </Button>
          ),
          menu: [{ label: t('Gang'), tip: gangTip, checked: gang, run: () => changeMonitor({ gang: !gang }) }],
        },
        toolbarChoice({
          label: t('Playback Resolution'), options: playbackResolutionLabels, value: monitor[resolution], width: 68,
          choose: (value) => changeMonitor({ [resolution]: value }),
        }),
        toolbarChoice({
          label: t('Display Mode'), options: monitorDisplayModes, value: displayMode, width: 134,
          choose: (value) => changeMonitor({ displayMode: value }),
        }),
        {
          key: 'safe',
          control: (
            <Button variant="ghost" size="sm" pressed={safeMargins} tip={t('Safe Margins')} onClick={() => changeMonitor({ safeMargins: !safeMargins })}>{t('Safe')}</Button>
          ),
          menu: [{ label: t('Safe Margins'), checked: safeMargins, run: () => changeMonitor({ safeMargins: !safeMargins }) }],
        },
        ...kind === 'program' ? comparisonTools(monitor.comparison) : [],
      ]}
    />
  );
}
