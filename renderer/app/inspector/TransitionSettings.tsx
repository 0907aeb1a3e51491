import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { formatTime } from '../../bridge/formatTime';
import { seconds } from '../../model/simple/clips';
import {
  isFromAdvanced, removeTransitionAt, setTransition, setTransitionLength, transitionIdOf, transitionName, TRANSITIONS,
} from '../../model/simple/transitions';
import { Button, FieldRow, Group, PanelHeader, SelectField, SliderRow } from '../../ui';
import { commitAtCuts } from '../editing/addToTimeline';
import { showTransition } from '../editing/showInPlayer';
import { previewEdit } from '../player/preview';
import { simpleStore } from '../store/simpleStore';
import { tenths } from './values';

const TYPES = TRANSITIONS.map(({ id, name }) => ({ value: id, label: translateValue(name) }));

export function TransitionSettings({ sequence, transition }: { sequence: Sequence; transition: Transition }) {
  const { cutAt } = transition;
  const length = seconds(sequence, transition.duration);
  // One of the advanced editor's stands above those that can be chosen, until another one is.
  const types = isFromAdvanced(transition) ? [{ value: '', label: getTransition(transition.effectId)?.name ?? t('Transition') }, ...TYPES] : TYPES;
  const changeType = (id: string) => {
    if (commitAtCuts(t('Change transition'), (project) => setTransition(project, cutAt, id, length) !== null)) showTransition(cutAt);
  };
  const changeLength = (value: number) => (project: Project) => setTransitionLength(project, cutAt, value);
  const remove = () => {
    if (commitAtCuts(t('Remove transition'), (project) => removeTransitionAt(project, cutAt))) simpleStore.set({ cut: null });
  };
  return (
    <>
      <PanelHeader
        title={translateValue(transitionName(transition))}
        subtitle={t('at {time}', { time: formatTime(seconds(sequence, cutAt)) })}
      />
      <div className="inspector-body">
        <Group>
          <FieldRow label={t('Type')}>
            <SelectField
              label={t('Type')} hideLabel options={types} value={isFromAdvanced(transition) ? '' : transitionIdOf(transition)}
              onChange={({ target }) => changeType(target.value)}
            />
          </FieldRow>
          <SliderRow
            label={t('Duration')} min={0.2} max={3} step={0.1} reset={1} format={tenths} value={length}
            onPreview={(value) => {
              if (value !== null) showTransition(cutAt);
              previewEdit(value === null ? null : changeLength(value));
            }}
            onCommit={(value) => {
              if (commitAtCuts(t('Transition length'), changeLength(value))) showTransition(cutAt);
            }}
          />
          <Button variant="ghost" icon="trash" onClick={remove}>{t('Remove transition')}</Button>
        </Group>
      </div>
    </>
  );
}
