import type { Project } from '../../../src/core/model/project';
import { previewEdit } from '../player/preview';

/** Shows a frame of a film that isn't made yet in the player. */
export const showFrameOf = (film: Project, frame: number): void => previewEdit((draft) => { draft.sequences = film.sequences; }, frame);

/** Shows the playhead's frame of the open film again. */
export const showPlayhead = (): void => previewEdit(null);
