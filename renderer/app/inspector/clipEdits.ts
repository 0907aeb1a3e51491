import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipById } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import type { Edit } from '../../model/store/edit';
import { showClip } from '../editing/showInPlayer';
import { previewEdit } from '../player/preview';
import { simpleStore } from '../store/simpleStore';

/** Changes a clip, or the project around it, in place. */
export type ClipChange = (clip: Clip, project: Project) => unknown;

/** What every tab gets. */
export interface TabProps {
  project: Project;
  clip: Clip;
}

/** The clip as it is by then; without it there is no step. One that changes nothing is a step all the same. */
const onClip = (id: string, change: ClipChange): Edit<Project> => (project) => {
  const clip = clipById(seqOf(project), id);
  if (clip) change(clip, project);
  return clip !== undefined;
};

/** One undoable step that changes a clip. */
export function editClip({ id }: Clip, action: string, change: ClipChange): void {
  simpleStore.commit(action, onClip(id, change));
}

/** For controls that follow the hand: the picture shows every value on the way, the project changes once at the end. */
export function liveEdit<Value>(
  { id }: Clip, action: string, change: (clip: Clip, value: Value, project: Project) => unknown,
) {
  const edit = (value: Value) => onClip(id, (clip, project) => change(clip, value, project));
  return {
    onPreview: (value: Value | null) => previewEdit(value === null ? null : edit(value)),
    onCommit: (value: Value) => { simpleStore.commit(action, edit(value)); },
  };
}

/** {@link editClip} for what is seen of a clip: the playhead goes there. */
export function editPicture(clip: Clip, action: string, change: ClipChange): void {
  editClip(clip, action, change);
  showClip(clip.id);
}

/** {@link liveEdit} for what is seen of a clip. */
export function livePicture<Value>(clip: Clip, action: string, change: (clip: Clip, value: Value, project: Project) => unknown) {
  const live = liveEdit(clip, action, change);
  return {
    onPreview: (value: Value | null) => {
      if (value !== null) showClip(clip.id);
      live.onPreview(value);
    },
    onCommit: (value: Value) => {
      live.onCommit(value);
      showClip(clip.id);
    },
  };
}
