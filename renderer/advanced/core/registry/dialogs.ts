import type { ComponentType } from 'react';
import type { DialogEntry } from '../state/notices';
import { Registry } from './registry';

/** A dialog's view, with what `openDialog` was given. It closes itself by `onClose`. */
export type DialogView = ComponentType<{ props: NonNullable<DialogEntry['props']>; onClose: () => void }>;
/** What a `*.dialog.tsx` exports by default. */
export type DialogViews = Record<string, DialogView>;

export const dialogRegistry = new Registry<DialogView>('dialog');
