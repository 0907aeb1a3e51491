import { t } from '../../../../packages/app-core/i18n/translator';
import type { EditContext, EditResult } from '../../../model/timeline/edit';
import { mutate } from '../store/edits';
import { setStatus, toast } from '../store/notices';
import { selectInOrder } from '../store/selection';
import { getState } from '../store/store';
import { requireSelection, requireSequence } from './subjects';

/** What an edit did, or whether it did anything. */
type Outcome = Partial<EditResult> | false | void;

/**
 * One step on the open sequence. The first of its warnings is shown. Answers the ids of the clips that it made; nothing
 * when it changed nothing.
 */
export function editSequence(label: string, edit: (context: EditContext) => Outcome): string[] | undefined {
  let created: string[] = [];
  let warning: string | undefined;
  const isStep = mutate(label, (project, sequence) => {
    if (!sequence) return false;
    const result = edit({ project, sequence });
    if (!result) return result !== false;
    created = (result.created ?? []).map(({ id }) => id);
    warning = result.warnings?.[0];
    return true;
  });
  if (warning !== undefined) toast('warning', warning);
  return isStep ? created : undefined;
}

/** One step on the open sequence. The clips that it made are then selected, and the first of its warnings is shown. */
export function editAndSelect(label: string, edit: (context: EditContext) => Outcome): void {
  const created = editSequence(label, edit);
  if (created?.length) selectInOrder(created);
}

/**
 * One step on the open sequence, by a key or a menu. Tells the person when no sequence is open, and when nothing came of it, as on tracks
 * that aren't targeted. Answers whether anything did.
 */
export function editOrTell(label: string, edit: (context: EditContext) => Outcome): boolean {
  if (!requireSequence()) return false;
  const isStep = editSequence(label, edit) !== undefined;
  if (!isStep) setStatus(t('Nothing was changed.'));
  return isStep;
}

/** An edit of the selected clips. Tells the person when there are none, and when nothing came of it, as on a locked track. */
export function editSelection(label: string, edit: (context: EditContext, clipIds: readonly string[]) => Outcome): string[] | undefined {
  const { clipIds } = getState().selection;
  if (!requireSequence() || !requireSelection()) return undefined;
  const created = editSequence(label, (context) => edit(context, clipIds));
  if (!created) setStatus(t('Nothing was changed.'));
  return created;
}
