/*
 * Shows where a monitor's playhead is, how long its film is, and the transport buttons that the
 * monitor settings list. A monitor's kind is first turned into a target, and the readouts ask
 * transportTarget for that target's frame, range and rate. Small components subscribe to one value
 * each, so a frame that plays redraws the time without the whole bar. Typed times go to seek, and
 * buttons run what transportButtons holds for their id.
 */
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Rational } from '../../../../src/core/time/rational';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import type { ToolbarProps } from '../../../ui';
import { Button, EditorIcon, Toolbar } from '../../../ui';
import { TimecodeField } from '../../controls';
import { useKeysInTips } from '../../core/keys/commandKeys';
import { commandExists } from '../../core/registry/commands';
import { playsIn } from '../../core/state/monitors';
import { useApp, useSequence } from '../../core/store/useApp';
import type { TargetName } from '../../media/transport';
import { seek, transportTarget } from '../../media/transport';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';
import { MiniScrubber } from './MiniScrubber';
import type { TransportButton } from './transportButtons';
import { transportButtons } from './transportButtons';

/**
 * With nothing in the target, 25 frames a second stand in, so that the time fields still have a
 * rate to format by.
 */
const useFrameRate = (name: TargetName): Rational => useApp((state) => transportTarget(name, state)?.rate) ?? { num: 25, den: 1 };

/** Where the playhead is, drawn anew with every frame that plays. */
function CurrentTime({ target: name }: { target: TargetName }) {
  // An empty target reads as frame 0.
  const frame = useApp((state) => transportTarget(name, state)?.frame ?? 0);
  const rate = useFrameRate(name);
  const format = useSequence()?.settings.displayFormat;
  return <TimecodeField label={t('Current time')} value={frame} rate={rate} format={format} onCommit={(to) => seek(to, name)} />;
}

/**
 * The length is end minus start, so a range from 10 to 70 reads as 60 frames. An empty target has
 * the length 0, and without a sequence the non-drop format is used.
 */
function Duration({ target: name }: { target: TargetName }) {
  const frames = useApp((state) => {
    const target = transportTarget(name, state);
    return target ? target.end - target.start : 0;
  });
  const rate = useFrameRate(name);
  const format = useSequence()?.settings.displayFormat ?? 'timecode-nondrop';
  return <span className="monitor-duration" aria-label={t('Duration')}>{formatFramesAs(frames, rate, format)}</span>;
}

/** How fast the film is shuttled, and which way. */
function Rate({ target }: { target: TargetName }) {
  // A target that doesn't play counts as rate 1, and rate 1 draws nothing. Half speed backwards
  // reads "-0.5×".
  const rate = useApp(({ playback }) => (playsIn(target, playback) ? playback.rate : 1));
  return rate !== 1 && <b className="monitor-rate" role="status">{`${fixed(rate, 2, 0)}×`}</b>;
}

function ButtonOf({ id, kind }: { id: string; kind: MonitorKind }) {
  // The id is known to exist: buttonsOf drops those that transportButtons lacks before it makes
  // this component.
  const { title, icon, playingIcon, letter, command, run, isPressed }: TransportButton = transportButtons[id]!;
  const withKeys = useKeysInTips();
  const tip = command ? withKeys(title, command) : title;
  const pressed = useApp((state) => isPressed?.(state));
  const plays = useApp(({ playback }) => playsIn(targetOf(kind), playback));
  // The button that has a second icon for playback is the one drawn larger and styled as Play.
  const isPlay = playingIcon !== undefined;
  // An empty source monitor disables the buttons whose id starts with 'play'. The other monitors
  // don't count as empty here.
  const isEmpty = useApp((state) => kind === 'source' && transportTarget('source', state) === null);
  return (
    <Button
      variant="ghost" size="sm" className={isPlay ? 'mv-btn--icon monitor-play' : 'mv-btn--icon'} aria-label={tip} tip={tip}
      pressed={pressed} disabled={isEmpty && id.startsWith('play')} onClick={run}
    >
      {letter ?? <EditorIcon name={(plays && playingIcon) || icon} size={isPlay ? 16 : 14} />}
    </Button>
  );
}

/** The chosen buttons that this monitor has. Whatever else goes, Play stays. */
function buttonsOf(kind: MonitorKind, ids: readonly string[], withKeys: ReturnType<typeof useKeysInTips>): ToolbarProps['items'] {
  // An id gives one item or none, so the order of the settings is kept and ids without a button
  // leave no hole.
  return ids.flatMap((id) => {
    const button = transportButtons[id];
    // A button without a list of monitors fits them all, as the list then defaults to the kind
    // asked for. One whose command isn't registered is left out.
    const isHere = button && (button.monitors ?? [kind]).includes(kind) && (!button.command || commandExists(button.command));
    return isHere ? [{
      key: id, control: <ButtonOf id={id} kind={kind} />, keep: id === 'play', menu: [{ label: button.command ? withKeys(button.title, button.command) : button.title, run: button.run }],
    }] : [];
  });
}

/** The time, a small scrubber and the buttons that the person chose. */
export function MonitorTransportBar({ kind }: { kind: MonitorKind }) {
  const ids = useApp(({ monitor }) => monitor.transportButtons);
  const withKeys = useKeysInTips();
  const target = targetOf(kind);
  return (
    <>
      <div className="monitor-times">
        <CurrentTime target={target} />
        <MiniScrubber target={target} />
        <Duration target={target} />
      </div>
      <Toolbar className="monitor-buttons" label={t('Transport')} items={['space', ...buttonsOf(kind, ids, withKeys), 'space']} />
      <Rate target={target} />
    </>
  );
}
