import { t } from '../../../../packages/app-core/i18n/translator';
import { clickedItem } from '../../core/commands/subjects';
import { openInSource, opensInSource } from '../../core/project/openInSource';
import type { ContextAction, ContextActions } from '../../core/registry/actions';
import type { AppState } from '../../core/store/appState';
import { takeOnly, takesOnly } from '../../core/store/monitors';
import { toast } from '../../core/store/notices';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { dockPanels } from '../../core/workspace/dockPanels';
import { withoutPanel } from '../../core/workspace/layout';
import type { PanelId } from '../../core/workspace/panels';

/** One of several views; the menu ticks the one that is chosen. */
const oneOf = <Value extends string>(get: (state: AppState) => Value, change: (value: Value, state: AppState) => Partial<AppState>, usual?: Value): ContextAction => ({
  run({ choice = usual }) {
    if (choice !== undefined) set((state) => change(choice as Value, state));
  },
  isChecked: (state, { choice }) => get(state) === choice,
});

/** A view that is on or off. */
const flag = (get: (state: AppState) => boolean, change: (value: boolean, state: AppState) => Partial<AppState>): ContextAction => ({
  run: () => set((state) => change(!get(state), state)),
  isChecked: get,
});

type Monitor = AppState['monitor'];
const monitorChoice = <Name extends 'displayMode' | 'playbackResolution' | 'comparison'>(name: Name, usual: Monitor[Name]) =>
  oneOf<Monitor[Name]>((state) => state.monitor[name], (value, { monitor }) => ({ monitor: { ...monitor, [name]: value } }), usual);

const onlyOfSource = (part: 'takeVideo' | 'takeAudio'): ContextAction =>
  ({ run: () => takeOnly(part), isChecked: ({ source }) => takesOnly(source, part) });

type ScopeOptions = AppState['scopes']['options'];
const withOption = ({ scopes }: AppState, change: Partial<ScopeOptions>) => ({ scopes: { ...scopes, options: { ...scopes.options, ...change } } });
const scopeChoice = <Name extends 'colorspace' | 'bitDepth'>(name: Name) =>
  oneOf<ScopeOptions[Name]>((state) => state.scopes.options[name], (value, state) => withOption(state, { [name]: value }));
const scopeFlag = (name: 'clampSignal' | 'percentageScale' | 'setup75Ire') =>
  flag((state) => state.scopes.options[name], (value, state) => withOption(state, { [name]: value }));

export default {
  'open-in-source': {
    run(subject) {
      const itemId = clickedItem(subject);
      if (itemId !== undefined) openInSource(itemId);
    },
    isEnabled: ({ project }, subject) => opensInSource(project.items[clickedItem(subject) ?? '']),
  },
  'project-view': oneOf((state) => state.projectView, (projectView) => ({ projectView }), 'list'),
  'display-mode': monitorChoice('displayMode', 'composite'),
  'playback-resolution': monitorChoice('playbackResolution', '1/2'),
  'safe-margins': flag((state) => state.monitor.safeMargins, (safeMargins, { monitor }) => ({ monitor: { ...monitor, safeMargins } })),
  comparison: monitorChoice('comparison', 'off'),
  'button-editor': { dialog: 'button-editor', run: () => openDialog('button-editor') },
  'take-video': onlyOfSource('takeVideo'),
  'take-audio': onlyOfSource('takeAudio'),
  'scope-preset': oneOf((state) => state.scopes.preset, (preset, { scopes }) => ({ scopes: { ...scopes, preset } })),
  'scope-colorspace': scopeChoice('colorspace'),
  'scope-bit-depth': scopeChoice('bitDepth'),
  'scope-clamp': scopeFlag('clampSignal'),
  'scope-percent': scopeFlag('percentageScale'),
  'scope-setup-ire': scopeFlag('setup75Ire'),
  'effects-filter': oneOf((state) => state.effectsFilter, (effectsFilter) => ({ effectsFilter })),
  'effects-accelerated': flag((state) => state.effectsAcceleratedOnly, (effectsAcceleratedOnly) => ({ effectsAcceleratedOnly })),
  'panel-close': {
    run(subject) {
      const panel = subject.id('panel');
      if (panel !== undefined) dockPanels((layout) => withoutPanel(layout, panel as PanelId));
    },
    isEnabled: ({ layout }, subject) => withoutPanel(layout, subject.id('panel') as PanelId) !== layout,
  },
  'panel-float': { run: () => toast('info', t('Floating windows are not available; panels dock inside the main window.')) },
  'history-clear': {
    run() {
      getState().history.clear();
      // Views read the history from the state, which is now another one.
      set({});
      toast('info', t('History cleared.'));
    },
    isEnabled: ({ history }) => history.undoLabel !== undefined || history.redoLabel !== undefined,
  },
} satisfies ContextActions;
