import { t } from '../../../../packages/app-core/i18n/translator';
import type { EditorIconName } from '../../../ui';
import { dispatch } from '../../core/registry/commands';
import type { AppState } from '../../core/store/appState';
import { getState } from '../../core/store/store';
import type { MonitorKind } from './kinds';
import { changeMonitor, takeOnly } from '../../core/store/monitors';

/** A button below the picture. It acts on the monitor that it stands in, which has the focus by then. */
export interface TransportButton {
  /** Tooltip. */
  title: string;
  icon: EditorIconName;
  /** The icon while the monitor plays. */
  playingIcon?: EditorIconName;
  /** Stands in place of the icon. */
  letter?: string;
  /** Id of the command that it runs. The button is there once that is built. */
  command?: string;
  run(): unknown;
  /** For one that stays pressed. */
  isPressed?(state: AppState): boolean;
  /** Absent: on all monitors. */
  monitors?: readonly MonitorKind[];
}

const SOURCE = { monitors: ['source'] } as const;
const SEQUENCE = { monitors: ['program', 'reference'] } as const;

type Look = Omit<TransportButton, 'title' | 'icon' | 'command' | 'run'>;

const command = (id: string, title: string, icon: EditorIconName, look: Look = {}): TransportButton =>
  ({ title, icon, command: id, run: () => dispatch(id), ...look });

/** Switches a setting of all monitors. */
const flips = (key: 'safeMargins'): Pick<TransportButton, 'run' | 'isPressed'> =>
  ({ run: () => changeMonitor({ [key]: !getState().monitor[key] }), isPressed: ({ monitor }) => monitor[key] });

const takes = (key: 'takeVideo' | 'takeAudio'): Pick<TransportButton, 'run' | 'isPressed'> =>
  ({ run: () => takeOnly(key), isPressed: ({ source }) => source[key] });

/** By the ids that the monitors' settings list. */
export const transportButtons: Readonly<Record<string, TransportButton>> = {
  'mark-in': command('markers.markIn', t('Mark In (I)'), 'mark-in'),
  'mark-out': command('markers.markOut', t('Mark Out (O)'), 'mark-out'),
  'go-to-in': command('markers.goToIn', t('Go to In (Shift+I)'), 'go-to-in'),
  'go-to-out': command('markers.goToOut', t('Go to Out (Shift+O)'), 'go-to-out'),
  'step-back': command('playback.stepBack', t('Step back (←)'), 'step-back'),
  'step-forward': command('playback.stepForward', t('Step forward (→)'), 'step-forward'),
  play: command('playback.playStop', t('Play/Stop (Space)'), 'play', { playingIcon: 'pause' }),
  'play-in-to-out': command('playback.playInToOut', t('Play In to Out (Ctrl+Shift+Space)'), 'play-in-to-out'),
  loop: command('playback.loop', t('Loop (Ctrl+L)'), 'loop', { isPressed: ({ monitor }) => monitor.loop }),
  'add-marker': command('markers.addMarker', t('Add Marker (M)'), 'marker'),
  insert: command('clip.insert', t('Insert (,)'), 'insert', SOURCE),
  overwrite: command('clip.overwrite', t('Overwrite (.)'), 'overwrite', SOURCE),
  'take-video': { title: t('Drag Video Only'), icon: 'video', letter: t('V'), ...SOURCE, ...takes('takeVideo') },
  'take-audio': { title: t('Drag Audio Only'), icon: 'audio', letter: t('A'), ...SOURCE, ...takes('takeAudio') },
  lift: command('sequence.lift', t('Lift (;)'), 'lift', SEQUENCE),
  extract: command('sequence.extract', t('Extract (\')'), 'extract', SEQUENCE),
  'export-frame': command('file.export.frame', t('Export Frame (Ctrl+Shift+E)'), 'export-frame'),
  'safe-margins': { title: t('Safe Margins'), icon: 'safe-margins', ...flips('safeMargins') },
  multicam: command('playback.toggleMulticamView', t('Toggle Multi-Camera View (Shift+0)'), 'multicam', {
    ...SEQUENCE, isPressed: ({ monitor }) => monitor.multicamView,
  }),
  comparison: {
    title: t('Comparison View'), icon: 'comparison', ...SEQUENCE,
    run: () => changeMonitor({ comparison: getState().monitor.comparison === 'off' ? 'side-by-side' : 'off' }),
    isPressed: ({ monitor }) => monitor.comparison !== 'off',
  },
};
