import { applyEdit } from '../../../model/store/edit';
import type { LiveValueProps } from '../../../ui';
import type { AudioType, EssentialSoundState } from '../../core/state/sound';
import { previewEdit } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { activeClip, applyEssentialSound, soundEdit } from './essentialSound';
import { currentSound } from './readChain';

/** What a person can say of a clip of a type. */
export type SoundOf<Type extends AudioType> = NonNullable<EssentialSoundState[Type]>;

/** Changes what was said of a clip, as it stands at that moment. */
export interface SoundEditor<Sound> {
  clipId: string;
  change(edit: (sound: Sound) => void): void;
  /** For sliders: the clip sounds so while a hand moves one, and is changed once. */
  follow(edit: (sound: Sound, value: number) => void): Omit<LiveValueProps<number>, 'value'>;
}

export function soundEditor<Type extends AudioType>(clipId: string, type: Type): SoundEditor<SoundOf<Type>> {
  const after = (edit: (sound: SoundOf<Type>) => void): EssentialSoundState | undefined => {
    const clip = activeClip(clipId);
    const state = clip && currentSound(clip, getState().essentialSound[clipId]);
    return state?.type === type ? applyEdit(state, (draft) => { edit(draft[type] as SoundOf<Type>); }) : undefined;
  };
  const change = (edit: (sound: SoundOf<Type>) => void) => {
    const state = after(edit);
    if (state) applyEssentialSound({ [clipId]: state });
  };
  return {
    clipId,
    change,
    follow: (edit) => ({
      onPreview: (value) => {
        const state = value === null ? undefined : after((sound) => edit(sound, value));
        previewEdit(state ? soundEdit(clipId, state) : null);
      },
      onCommit: (value) => {
        change((sound) => edit(sound, value));
        previewEdit(null);
      },
    }),
  };
}
