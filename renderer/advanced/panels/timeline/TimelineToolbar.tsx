/*
 * Builds the row of tools above the tracks from a list of items, each with a control and some with
 * menu entries that do the same. Buttons only dispatch a command by its id, and their pressed
 * state comes back from the sequence. The thumbnail and waveform settings skip the commands and
 * write to the sequence's display through setDisplay. The current time is a component of its own,
 * so that a moving playhead does not render the whole toolbar.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { SequenceDisplay } from '../../../../src/core/model/sequence';
import type { EditorIconName, ToolbarProps } from '../../../ui';
import { Button, Checkbox, EditorIcon, SelectField, Toolbar } from '../../../ui';
import { TimecodeField } from '../../controls';
import { useKeysInTips } from '../../core/keys/commandKeys';
import { commandExists, dispatch } from '../../core/registry/commands';
import { touchProject } from '../../core/store/edits';
import { useApp, usePlayhead, useSequence } from '../../core/store/useApp';
import { seek } from '../../media/transport';
import { useTimeWriter } from './useTimeWriter';

/**
 * One list feeds both the select field and its menu. The values are stored as they are in
 * display.videoThumbnails.
 */
const THUMBNAILS = [
  { value: 'none', label: t('No thumbnails') },
  { value: 'head', label: t('Head thumbnail') },
  { value: 'head-and-tail', label: t('Head and tail') },
  { value: 'all', label: t('Continuous thumbnails') },
];

/**
 * Merges only the given settings, so changing the waveforms leaves the thumbnails as they were.
 * Without a sequence nothing is changed.
 */
const setDisplay = (display: Partial<SequenceDisplay>) => touchProject((_, sequence) => {
  if (sequence) Object.assign(sequence.display, display);
});

/** The one part that is drawn anew for every frame that plays. */
function PlayheadTime() {
  const playhead = usePlayhead();
  // The assertion holds because TimelineToolbar returns null before it renders this part without a
  // sequence.
  const { timebase, displayFormat } = useSequence()!.settings;
  // In audio units the time is plain text. Otherwise it is a field, and a time entered there moves
  // the program monitor's playhead.
  const isAudio = useApp(({ prefs }) => prefs.timeline.showAudioTimeUnits);
  const write = useTimeWriter();
  if (isAudio) return <span className="tracks-time">{write(playhead)}</span>;
  return <TimecodeField label={t('Current time')} value={playhead} rate={timebase} format={displayFormat} onCommit={(to) => seek(to, 'program')} />;
}

/**
 * The tip doubles as the accessible name, since an icon has no text. Unlike wordTool, this gives
 * the item no menu entry.
 */
const iconTool = (command: string, icon: EditorIconName, tip: string): ToolbarProps['items'][number] => ({
  key: command,
  control: (
    <Button variant="ghost" size="sm" className="mv-btn--icon" aria-label={tip} tip={tip} onClick={() => dispatch(command)}>
      <EditorIcon name={icon} />
    </Button>
  ),
});

/**
 * Passing a boolean for pressed makes a toggle, whose state also ticks the menu entry. Plain
 * commands such as Fit leave it undefined.
 */
const wordTool = (command: string, word: string, tip?: string, pressed?: boolean): ToolbarProps['items'][number] => ({
  key: command,
  control: <Button variant="ghost" size="sm" pressed={pressed} tip={tip} onClick={() => dispatch(command)}>{word}</Button>,
  menu: [{ label: word, checked: pressed, run: () => dispatch(command) }],
});

export function TimelineToolbar() {
  const sequence = useSequence();
  const withKeys = useKeysInTips();
  if (!sequence) return null;
  const { snap, linkedSelection, display: { videoThumbnails, audioWaveform } } = sequence;
  return (
    <Toolbar
      label={t('Timeline')} className="tracks-tools" items={[
        { key: 'time', control: <PlayheadTime />, keep: true },
        wordTool('sequence.snap', t('Snap'), withKeys(t('Snap (S)'), 'sequence.snap'), snap),
        wordTool('sequence.linkedSelection', t('Linked'), t('Linked Selection'), linkedSelection),
        iconTool('sequence.zoomOut', 'minus', withKeys(t('Zoom out (-)'), 'sequence.zoomOut')),
        iconTool('sequence.zoomIn', 'plus', withKeys(t('Zoom in (=)'), 'sequence.zoomIn')),
        wordTool('timeline.zoomToSequence', t('Fit'), withKeys(t('Zoom to sequence (\\)'), 'timeline.zoomToSequence')),
        'space',
        ...commandExists('sequence.addTracks') ? [wordTool('sequence.addTracks', t('Add Tracks…'))] : [],
        {
          key: 'thumbnails',
          control: (
            <SelectField
              label={t('Timeline Display Settings')} hideLabel size="sm" className="tracks-thumbnails" options={THUMBNAILS} value={videoThumbnails}
              onChange={({ target }) => setDisplay({ videoThumbnails: target.value })}
            />
          ),
          menu: THUMBNAILS.map(({ value, label }) => ({ label, checked: value === videoThumbnails, run: () => setDisplay({ videoThumbnails: value }) })),
        },
        {
          key: 'waveforms',
          control: <Checkbox label={t('Waveforms')} checked={audioWaveform} onChange={(shown) => setDisplay({ audioWaveform: shown })} />,
          menu: [{ label: t('Waveforms'), checked: audioWaveform, run: () => setDisplay({ audioWaveform: !audioWaveform }) }],
        },
      ]}
    />
  );
}
