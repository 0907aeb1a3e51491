import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { frames } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { trim } from '../../model/simple/length';
import type { ClipChange } from '../editing/clipSteps';
import { commitOnClip, onClip } from '../editing/clipSteps';
import { showClip } from '../editing/showInPlayer';
import { previewEdit } from '../player/preview';
import { simpleStore } from '../store/simpleStore';

/** What every tab gets. */
export interface TabProps {
  project: Project;
  clip: Clip;
}

/** One undoable step that changes a clip. */
export function editClip({ id }: Clip, action: string, change: ClipChange): void {
  commitOnClip(id, action, change);
}

/** Lets a clip be seen for so many seconds. */
export const setLength = ({ id, duration }: Clip, length: number, project: Project): boolean =>
  trim(project, id, 'end', frames(seqOf(project), length) - duration);

/** For controls that follow the hand: the picture shows every value on the way, the project changes once at the end. */
export function liveEdit<Value>(
  { id }: Clip, action: string, change: (clip: Clip, value: Value, project: Project) => unknown,
) {
  const changeTo = (value: Value): ClipChange => (clip, project) => change(clip, value, project);
  return {
    onPreview: (value: Value | null) => previewEdit(value === null ? null : onClip(id, changeTo(value))),
    onCommit: (value: Value) => { commitOnClip(id, action, changeTo(value)); },
  };
}

/** Shows a clip as it is in the film: while it is cropped, the player has it neither turned nor in its place. */
function showInFilm({ id }: Clip): void {
  simpleStore.set({ crop: false });
  showClip(id);
}

/** {@link editClip} for what is seen of a clip: the playhead goes there. */
export function editPicture(clip: Clip, action: string, change: ClipChange): void {
  editClip(clip, action, change);
  showInFilm(clip);
}

/** {@link liveEdit} for what is seen of a clip. */
export function livePicture<Value>(clip: Clip, action: string, change: (clip: Clip, value: Value, project: Project) => unknown) {
  const live = liveEdit(clip, action, change);
  return {
    onPreview: (value: Value | null) => {
      if (value !== null) showInFilm(clip);
      live.onPreview(value);
    },
    onCommit: (value: Value) => {
      live.onCommit(value);
      showInFilm(clip);
    },
  };
}
