/*
 * Sends the transport commands to whichever monitor is in use at the moment a command runs. Small
 * factories build the handlers: `transport` looks up the target's name, and `goesTo` adds a seek
 * to a frame worked out from that target. Going to an edit means an edit point of the sequence in
 * one monitor and an end of the clip in the other. Looping and the multicam view flip a flag in
 * the store, and full screen asks the host.
 */
import type { CommandHandler, Commands } from '../core/registry/commands';
import { host } from '../core/host/hostAdapter';
import { changeMonitor } from '../core/store/monitors';
import { getState } from '../core/store/store';
import type { TargetName, TransportTarget } from '../media/transport';
import { activeTransportTarget, playAround, playInToOut, playToOut, seek, shuttle, stop, toggle, transportTarget } from '../media/transport';
import type { Direction } from './navigation';
import { goToEditPoint } from './navigation';

/** Acts on the monitor in use. */
const transport = (run: (target: TargetName) => void): CommandHandler => ({ run: () => run(activeTransportTarget()) });

/** Moves the playhead of the monitor in use. */
const goesTo = (frameOf: (target: TransportTarget) => number): CommandHandler => transport((name) => {
  const target = transportTarget(name);
  if (target) seek(frameOf(target), name);
});

const shuttles = (step: 1 | -1): CommandHandler => transport((name) => shuttle(step, name));

/**
 * Read at each step and not when the handlers are built, so a changed preference counts from the
 * next step on.
 */
const many = () => getState().prefs.playback.stepForwardBackMany;

/** The clip in the source monitor has no edits but its ends. */
const goesToEdit = (direction: Direction): CommandHandler => transport((name) => {
  // Looked up for the source monitor alone. A target that is neither `program` nor `source` leaves
  // this null, and the command does nothing.
  const source = name === 'source' ? transportTarget(name) : null;
  if (name === 'program') goToEditPoint(direction);
  else if (source) seek(direction === 'next' ? source.end : source.start, name);
});

async function toggleFullScreen(): Promise<void> {
  // A failed query becomes undefined instead of a rejection. The switch is then skipped, because
  // there is no known state to reverse.
  const isFull = await host.window.isFullScreen().catch(() => undefined);
  if (isFull !== undefined) host.window.setFullScreen(!isFull);
}

export default {
  'playback.playStop': transport(toggle),
  'playback.playInToOut': transport(playInToOut),
  'playback.playFromPlayheadToOut': transport(playToOut),
  'playback.playAroundPlayhead': transport(playAround),
  'playback.shuttleLeft': shuttles(-1),
  'playback.shuttleRight': shuttles(1),
  'playback.decreasePlaybackSpeed': shuttles(-1),
  'playback.increasePlaybackSpeed': shuttles(1),
  'playback.shuttleStop': { run: stop },
  'playback.stepForward': goesTo(({ frame }) => frame + 1),
  'playback.stepBack': goesTo(({ frame }) => frame - 1),
  'playback.stepForwardFive': goesTo(({ frame }) => frame + many()),
  'playback.stepBackFive': goesTo(({ frame }) => frame - many()),
  'playback.goToStart': goesTo(({ start }) => start),
  'playback.goToEnd': goesTo(({ end }) => end),
  'playback.goToNextEdit': goesToEdit('next'),
  'playback.goToPreviousEdit': goesToEdit('previous'),
  'playback.loop': { run: () => changeMonitor({ loop: !getState().monitor.loop }) },
  'playback.toggleMulticamView': { run: () => changeMonitor({ multicamView: !getState().monitor.multicamView }), panel: 'program-monitor' },
  'playback.toggleFullScreen': { run: toggleFullScreen },
} satisfies Commands;
