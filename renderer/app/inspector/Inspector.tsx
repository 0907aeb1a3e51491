import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import type { ComponentType, ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { clipById, clipEnd, roleOf, seconds } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { transitionAtCut } from '../../model/simple/transitions';
import { Button, EmptyState, isWalking, PanelHeader, SegmentedControl, useKeys, walkTo } from '../../ui';
import { onEditorEvent } from '../editing/events';
import { previewEdit } from '../player/preview';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { AudioTab } from './AudioTab';
import type { TabProps } from './clipEdits';
import { ColorTab } from './ColorTab';
import { DurationTab } from './DurationTab';
import { EditTab } from './EditTab';
import './inspector.css';
import { MotionTab } from './MotionTab';
import { SpeedTab } from './SpeedTab';
import { StickerTab } from './StickerTab';
import type { TabId } from './tabs';
import { chooseTab, useTabs } from './tabs';
import { TextTab } from './TextTab';
import { TimingTab } from './TimingTab';
import { TransitionSettings } from './TransitionSettings';

const TABS: Readonly<Record<TabId, ComponentType<TabProps>>> = {
  edit: EditTab, color: ColorTab, speed: SpeedTab, audio: AudioTab, duration: DurationTab,
  text: TextTab, motion: MotionTab, timing: TimingTab, sticker: StickerTab,
};

/** The settings of the first selected clip, or of the transition at the selected cut. */
export function Inspector() {
  const project = useStore((state) => state.project);
  const id = useStore((state) => state.selection[0]);
  const cut = useStore((state) => state.cut);
  if (!project) return null;
  const sequence = seqOf(project);
  const clip = id === undefined ? undefined : clipById(sequence, id);
  if (clip) return <ClipSettings project={project} clip={clip} />;
  const transition = cut === null ? null : transitionAtCut(sequence, cut);
  if (transition) return <Panel><TransitionSettings sequence={sequence} transition={transition} /></Panel>;
  return (
    <Panel>
      {cut === null
        ? <p className="mv-hint inspector-hint">{t('Select a clip, a title or a cut in the timeline to change it here.')}</p>
        : (
          <EmptyState icon="transition" title={t('No transition yet')} text={t('One clip follows the other in a straight cut.')}>
            <Button onClick={pickTransition}>{t('Pick a transition')}</Button>
          </EmptyState>
        )}
    </Panel>
  );
}

/** Shows the transitions, and leads somebody who works by keyboard to them. */
function pickTransition(): void {
  flushSync(() => simpleStore.set({ library: 'transitions' }));
  if (isWalking()) walkTo(document.querySelector<HTMLElement>('.library [role="listbox"]'));
}

const FIRST_CONTROL = ':is(button, select, input, textarea):not(:disabled, [tabindex="-1"])';

/** Leads somebody who works by keyboard back to what the settings are of. False where that isn't in sight. */
function backToTimeline(): boolean {
  const { selection: [id], cut, crop } = simpleStore.get();
  const shown = crop ? null : document.querySelector<HTMLElement>(id === undefined ? `[data-cut="${cut}"]` : `[data-clip="${CSS.escape(id)}"]`);
  walkTo(shown);
  return shown !== null;
}

function Panel({ children }: { children: ReactNode }) {
  const panel = useRef<HTMLElement>(null);
  useEffect(() => onEditorEvent('vyk:inspect', () => walkTo(panel.current?.querySelector<HTMLElement>(FIRST_CONTROL))), []);
  useKeys('panel', ({ key }) => key === 'Escape' && isWalking() && panel.current?.querySelector(':focus') !== null && backToTimeline());
  return <aside ref={panel} className="mv-panel inspector" aria-label={t('Inspector')}>{children}</aside>;
}

function ClipSettings({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  const { options, tab } = useTabs(roleOf(project, sequence, clip));
  // A control that goes while it is moved leaves its last value on the picture.
  useEffect(() => () => previewEdit(null), [clip.id, tab]);
  const time = (frame: number) => formatTime(seconds(sequence, frame));
  const Tab = TABS[tab];
  return (
    <Panel>
      <PanelHeader title={clip.name} subtitle={`${time(clip.start)} ${t('to')} ${time(clipEnd(clip))}`} />
      <SegmentedControl label={t('Settings')} options={options} value={tab} onChange={chooseTab} />
      <div key={tab} className="inspector-body"><Tab key={clip.id} project={project} clip={clip} /></div>
    </Panel>
  );
}
