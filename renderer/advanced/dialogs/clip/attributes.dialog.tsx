import { t } from '../../../../packages/app-core/i18n/translator';
import type { PasteAttributeOptions, RemoveAttributeOptions, RemoveEffectOptions } from '../../../model/attributes/attributes';
import { pasteAttributeOptions, pasteAttributes, removeAttributes, removeEffects } from '../../../model/attributes/attributes';
import { contentAtRate } from '../../../model/placing/clipboard';
import type { EditContext } from '../../../model/timeline/edit';
import { openClips } from '../../../model/timeline/lookup';
import type { FormRow } from '../../controls';
import { fieldTitle, formDialog } from '../../controls';
import { duck, duckingOf } from '../../core/commands/ducking';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';

type Choices = Record<string, boolean>;

type AttributeEdit<Options> = (context: EditContext, clipIds: readonly string[], options: Options) => unknown;

/** A checkbox for each thing that clips carry. `whyNot`: the sentence in their place. */
const choicesDialog = <Options extends object>(title: string, usual: Options, edit: AttributeEdit<Options>, whyNot?: () => string | false) => (
  formDialog<Choices>({
    title,
    values: () => whyNot?.() || { ...usual as Choices },
    rows: Object.keys(usual).map((field): FormRow<Choices> => ({ control: 'checkbox', field, label: fieldTitle(field) })),
    undo: title,
    edit: (project, sequence, options) => sequence !== null && edit({ project, sequence }, getState().selection.clipIds, options as Options),
  })
);

export default {
  'paste-attributes': choicesDialog<PasteAttributeOptions>(t('Paste Attributes'), pasteAttributeOptions, (context, clipIds, options) => {
    const { clipboard } = getState();
    const attributes = clipboard ? contentAtRate(clipboard, context.sequence.settings.timebase).attributes : undefined;
    if (!attributes) return false;
    pasteAttributes(context, attributes, clipIds, options);
    const ducking = attributes.ducked && options.volume && duckingOf({ effects: [attributes.ducked] });
    if (ducking) for (const { clip, track } of openClips(context.sequence, clipIds)) if (track.kind === 'audio') duck(context.sequence, clip, ducking);
    return true;
  }, () => !getState().clipboard?.attributes && t('Copy a single clip first to paste its attributes.')),
  'remove-attributes': choicesDialog<RemoveAttributeOptions>(
    t('Remove Attributes'), { motion: false, opacity: false, timeRemapping: false, volume: false, effects: true, pan: false }, removeAttributes,
  ),
  'remove-effects': choicesDialog<RemoveEffectOptions>(
    t('Remove Effects'), { video: true, audio: true, motion: false, opacity: false, timeRemapping: false, volume: false }, removeEffects,
  ),
} satisfies DialogViews;
