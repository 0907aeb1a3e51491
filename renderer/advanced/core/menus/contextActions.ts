import type { ActionSubject, ContextAction } from '../registry/actions';
import { actionRegistry } from '../registry/actions';
import { dialogRegistry } from '../registry/dialogs';
import { getState } from '../store/store';

type Target = Readonly<Record<string, unknown>>;

export const isContextActionId = (id: string): boolean => id.startsWith('@');

/** "@track-keyframes:track:volume" is the action "track-keyframes" with the choice "track:volume". */
export function parseContextActionId(id: string): [name: string, choice: string | undefined] {
  const [, name = '', choice] = /^@?([^:]*)(?::(.*))?$/s.exec(id) ?? [];
  return [name, choice];
}

function actionOf(id: string, target: Target): { action: ContextAction | undefined; subject: ActionSubject } {
  const [name, choice] = parseContextActionId(id);
  return {
    action: actionRegistry.get(name),
    subject: {
      id: (field) => (typeof target[field] === 'string' ? target[field] : undefined),
      frame: typeof target.frame === 'number' ? target.frame : undefined,
      choice,
    },
  };
}

/** Whether an action can be offered at all: it has been built, and so has its dialog. */
export function contextActionExists(id: string): boolean {
  const { action } = actionOf(id, {});
  return action !== undefined && (action.dialog === undefined || dialogRegistry.get(action.dialog) !== undefined);
}

export function contextActionEnabled(id: string, target: Target): boolean {
  const { action, subject } = actionOf(id, target);
  return action?.isEnabled?.(getState(), subject) ?? true;
}

/** Undefined for an action that never has a check mark. */
export function contextActionChecked(id: string, target: Target): boolean | undefined {
  const { action, subject } = actionOf(id, target);
  return action?.isChecked?.(getState(), subject);
}

/** Acts on what the menu was opened on. False for an unknown action. */
export function performContextAction(id: string, target: Target): boolean {
  const { action, subject } = actionOf(id, target);
  action?.run(subject);
  return action !== undefined;
}
