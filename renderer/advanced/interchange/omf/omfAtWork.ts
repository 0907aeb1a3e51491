import { createStore } from '../../../model/store/store';

interface OmfAtWork {
  /** How much of the sound is written, 0 to 1. */
  share: number;
  cancel(): void;
}

/** The OMF that is being written. Its dialog shows it. */
export const omfAtWork = createStore<OmfAtWork>({ share: 0, cancel: () => undefined });
