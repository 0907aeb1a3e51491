/*
 * Draws one parameter of an effect as a row and sends its changes through effectEdit and
 * paramEdit. The stored value is read at the playhead if the parameter is animated, and without a
 * moving time if not. The row is memoised, so it is drawn again when a prop gets a new identity
 * or, for animated parameters, when the playhead moves. Two counts of time meet here: frames from
 * the clip's start, and the keyframe's own time, which keyTimeAt derives from them.
 */
import { memo } from 'react';
import type { MouseEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { AnimatedParam, StoredParam } from '../../../../src/core/model/animation';
import { isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { ParamDef } from '../../../../src/core/model/params';
import { toggleAnimation, toggleKeyframe } from '../../../model/attributes/clipEffects';
import { keyTimeAt, neighbourKeyTime } from '../../../model/attributes/writeParam';
import { paramAt } from '../../../model/effects/soundLevel';
import { TIME_REMAPPING } from '../../../model/time/speedRamp';
import { classes, EditorIcon } from '../../../ui';
import { ParamControl } from '../../controls';
import { followed, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import { seek } from '../../media/transport';
import type { EffectPlace } from './effectEdits';
import { effectEdit, paramEdit } from './effectEdits';

export interface ParamRowProps {
  clipId: string;
  /** Where the clip starts in the film, and its length. */
  start: number;
  duration: number;
  effectId: string;
  /**
   * Absent for an effect that every clip has; effectEdit then finds it by `effectId`.
   */
  instanceId?: string;
  param: ParamDef;
  /**
   * Absent until something was stored; the row then falls back to the default of `param`.
   */
  stored?: StoredParam;
  isSound: boolean;
  /** Why the value has no effect at present. */
  resting?: string;
}

/**
 * Types whose values can't be animated: their rows get an empty element in place of the stopwatch,
 * which keeps the columns.
 */
const UNANIMATED: ReadonlySet<string> = new Set(['text', 'font', 'file']);

/** To the keyframe before, one here or none, to the next one. */
function KeyframeButtons({ effectId, param, stored, start, duration, time, onToggle, onMenu }: Pick<ParamRowProps, 'effectId' | 'param' | 'start' | 'duration'> & {
  /**
   * `time` counts frames from the clip's start, not from the start of the film.
   */
  stored: AnimatedParam; time: number; onToggle(): void;
  /** The menu of the keyframe here, by its own time. */
  onMenu(event: MouseEvent, time: number): void;
}) {
  // Reads the playhead at the moment of the click instead of using `time` from the last drawing.
  // With a clip at 100 and the playhead at 130 the search starts from 30; a neighbour at 45 then
  // moves the playhead to 100 + 45 = 145.
  const goTo = (direction: 'previous' | 'next') => {
    const at = neighbourKeyTime({ effectId }, stored, getState().playhead - start, direction, duration);
    // Without a keyframe in that direction the playhead stays where it is.
    if (at !== undefined) seek(start + at);
  };
  const { name } = param;
  // Keyframes may be counted differently from the playhead, as those of the clip's speed are, so
  // the time is converted before it is compared or handed to the menu.
  const here = keyTimeAt({ effectId }, stored, time);
  // The times must match exactly: a keyframe one frame away doesn't count as being here.
  const isHere = stored.keyframes?.some((key) => key.time === here) ?? false;
  // The speed of a clip has its own commands for that.
  const isEased = isHere && effectId !== TIME_REMAPPING;
  return (
    <>
      <button type="button" aria-label={t('{name}: go to previous keyframe', { name })} data-tip={t('Go to previous keyframe')} onClick={() => goTo('previous')}>
        <EditorIcon name="caret-left" size={11} />
      </button>
      <button
        type="button" aria-pressed={isHere} aria-label={t('{name}: add or remove keyframe', { name })}
        data-tip={isEased ? t('Remove keyframe. Right-click to ease it.') : t('Add or remove keyframe')}
        onClick={onToggle} onContextMenu={isEased ? (event) => onMenu(event, here) : undefined}
      >
        <EditorIcon name="keyframe" size={11} />
      </button>
      <button type="button" aria-label={t('{name}: go to next keyframe', { name })} data-tip={t('Go to next keyframe')} onClick={() => goTo('next')}>
        <EditorIcon name="caret-right" size={11} />
      </button>
    </>
  );
}

/** One parameter: its stopwatch, its name, its value at the playhead, its keyframes. */
export const ParamRow = memo(({ clipId, start, duration, effectId, instanceId, param, stored, isSound, resting }: ParamRowProps) => {
  const { id, name, type, keyframable } = param;
  const place: EffectPlace = { clipId, effectId, instanceId };
  // A parameter can have the animated form while `animated` is false. It is then treated as a
  // plain value: no keyframe buttons, and the stopwatch shows as off.
  const animated = isAnimatedParam(stored) && stored.animated ? stored : undefined;
  // Rows without keyframes don't follow the playhead.
  const time = useApp(({ playhead }) => (animated ? playhead - start : 0));
  // A value of 0, false or an empty text is kept; the default steps in for null or undefined
  // alone.
  const value = paramAt(effectId, id, stored, time) ?? param.default;
  // A reason both disables the control and becomes the tip of the row. The stopwatch stays usable,
  // since turning it on is the way out for the speed. This reason goes before `resting`.
  const reason = effectId === TIME_REMAPPING && !animated ? t('Turn on the stopwatch to change the speed within the clip.') : resting;

  return (
    <div className={classes('fx-row', `is-${type}`)} data-tip={reason}>
      {keyframable !== false && !UNANIMATED.has(type) ? (
        <button
          type="button" className="fx-watch" aria-pressed={animated !== undefined} aria-label={t('Animate {name}', { name })}
          data-tip={animated ? t('Turn off animation for this parameter') : t('Toggle animation (stopwatch)')}
          onClick={() => mutate(t('Toggle keyframes: {name}', { name }), effectEdit(place, (effect, clip, at) => toggleAnimation(clip, effect, param, at)))}
        >
          <EditorIcon name="stopwatch" size={13} />
        </button>
      ) : <i />}
      <span className="fx-row__name">{name}</span>
      <div className="fx-row__control">
        <ParamControl param={param} value={value} isSound={isSound} disabled={reason !== undefined} {...followed(name, paramEdit(place, id))} />
      </div>
      <div className="fx-row__keys">
        {animated && (
          <KeyframeButtons
            effectId={effectId} param={param} stored={animated} start={start} duration={duration} time={time}
            onToggle={() => mutate(t('Keyframe: {name}', { name }), effectEdit(place, (effect, clip, at) => toggleKeyframe(clip, effect, id, at)))}
            onMenu={(event, frame) => {
              // Keeps the event from the context menu handlers of the elements around the row.
              event.stopPropagation();
              // These names are the ones by which the easing action finds the keyframe again.
              // `frame` is the keyframe's own time, so it can be compared with the stored times
              // directly.
              openContextMenu('effect-keyframe', event, { clipId, effectId, effectInstanceId: instanceId, paramId: id, frame });
            }}
          />
        )}
      </div>
    </div>
  );
});
