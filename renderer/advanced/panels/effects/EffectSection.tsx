import type { MouseEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectDef, EffectInstance } from '../../../../src/core/model/effects';
import { evalBoolParam, isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { ParamDef } from '../../../../src/core/model/params';
import { definitionOf, effectName, resetEffect } from '../../../model/attributes/clipEffects';
import { hasSpeedRamp, TIME_REMAPPING } from '../../../model/time/speedRamp';
import { standingFrames } from '../../../model/timeline/handles';
import { applyTimeRemapDuration, shownSpeed } from '../../../model/reshaping/timeRemapping';
import { Button, IconButton, Section } from '../../../ui';
import { editSequence } from '../../core/commands/editSequence';
import { mutate } from '../../core/store/edits';
import { selectClips } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import { openContextMenu } from '../../core/store/windows';
import type { EffectPlace } from './effectEdits';
import { effectEdit, removeEffect } from './effectEdits';
import { MaskList } from './MaskList';
import { ParamRow } from './ParamRow';
import { StabilizerNotice } from './StabilizerNotice';

export interface EffectSectionProps {
  clip: Clip;
  effectId: string;
  /** Absent: one that every clip has, as its definition has it. */
  effect?: EffectInstance;
  isFixed?: boolean;
}

/** Added effects that do nothing before somebody has used what stands in them. */
const OPEN = new Set(['ruzudod', 'warp-stabilizer']);

/** Parameters under the headings that they share, in the order of their first ones. */
function groupsOf(params: readonly ParamDef[]): [name: string, params: ParamDef[]][] {
  const names = new Set(params.map(({ group = '' }) => group));
  return Array.from(names, (name) => [name, params.filter(({ group = '' }) => group === name)]);
}

/** Of a picture that keeps its shape the width follows the height. */
function restingWidth(effect?: EffectInstance): string | undefined {
  const uniform = effect?.params.uniformScale;
  const canChange = isAnimatedParam(uniform) && uniform.animated;
  return !canChange && evalBoolParam(uniform, 0, true) ? t('Turn off Uniform Scale to change the width by itself.') : undefined;
}

function Parameters({ definition, place, clip, effect }: { definition: EffectDef; place: EffectPlace; clip: Clip; effect?: EffectInstance }) {
  return groupsOf(definition.params).map(([group, params]) => (
    <div key={group} role="group" aria-label={group || definition.name}>
      {group && <h4 className="mv-label">{group}</h4>}
      {params.map((param) => (
        <ParamRow
          key={param.id} {...place} start={clip.start} duration={clip.duration} param={param}
          stored={(place.effectId === TIME_REMAPPING && shownSpeed(clip)) || effect?.params[param.id]} isSound={definition.kind === 'audio'}
          resting={param.id === 'scaleWidth' ? restingWidth(effect) : undefined}
        />
      ))}
    </div>
  ));
}

/** Tells that a quickened clip has come to the end of its file before its own. Rounding alone may leave a frame. */
function RampNotice({ clip }: { clip: Clip }) {
  if (!hasSpeedRamp(clip) || standingFrames(clip) <= 1) return null;
  return (
    <p className="fx-note is-warning">
      {t('The clip stands still at its end: at this speed its file is over before.')}{' '}
      <Button once size="sm" onClick={() => { editSequence(t('Apply Time Remapping'), (context) => applyTimeRemapDuration(context, clip.id)); }}>
        {t('Apply Time Remapping')}
      </Button>
    </p>
  );
}

/** What an added effect is called. Where several have one name, as those do that clean up a voice, each is called by its kind. */
function titleOf(effect: EffectInstance, { effects }: Clip): string {
  const name = effectName(effect);
  return effects.some((other) => other.id !== effect.id && effectName(other) === name) ? effectName({ ...effect, name: '' }) : name;
}

/** One effect of a clip. Nothing for one that the catalogue lacks. */
export function EffectSection({ clip, effectId, effect, isFixed = false }: EffectSectionProps) {
  const definition = definitionOf(effect ?? { effectId, params: {} });
  if (!definition) return null;
  /** One that somebody put on the clip, which has a name and masks of its own and can be taken away. */
  const added = isFixed ? undefined : effect;
  const name = added ? titleOf(added, clip) : definition.name;
  const place: EffectPlace = { clipId: clip.id, effectId, instanceId: added?.id };
  const openMenu = (event: MouseEvent) => {
    // After undo the clip is shown without being selected. The menu's commands are for selected clips.
    if (getState().selection.clipIds.length === 0) selectClips([clip.id]);
    openContextMenu('effect-controls', event, { clipId: clip.id, effectInstanceId: effect?.id, effectId });
  };
  return (
    <div data-effect={added?.id ?? effectId} onContextMenu={openMenu}>
      <Section
        title={name} defaultOpen={isFixed || OPEN.has(effectId)} enabled={effect?.enabled ?? true}
        onEnable={(enabled) => mutate(enabled ? t('Enable {name}', { name }) : t('Disable {name}', { name }), effectEdit(place, (now) => { now.enabled = enabled; }))}
        onReset={() => mutate(t('Reset {name}', { name }), effectEdit(place, (now, owner) => resetEffect(owner, now), true))}
        actions={added && <IconButton icon="close" iconSize={12} size="sm" className="fx-delete" label={t('Delete {name}', { name })} tip={t('Delete effect')} onClick={() => removeEffect(clip.id, added)} />}
      >
        {effectId === 'warp-stabilizer' && <StabilizerNotice clip={clip} />}
        {definition.note && <p className="fx-note">{definition.note}</p>}
        {effectId === 'track-matte-key' && <p className="fx-note">{t('The matte has to lie on a lower track than this clip.')}</p>}
        <Parameters definition={definition} place={place} clip={clip} effect={effect} />
        {/* Below the speed, which stays in its place while it is dragged. */}
        {effectId === TIME_REMAPPING && <RampNotice clip={clip} />}
        {added && definition.kind === 'video' && effectId !== 'motion' && <MaskList clipId={clip.id} effect={added} />}
      </Section>
    </div>
  );
}
