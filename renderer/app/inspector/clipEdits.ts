import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipById, linked, trackOf } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import type { Edit } from '../../model/store/edit';
import { commitOnLanes } from '../editing/addToTimeline';
import { showClip } from '../editing/showInPlayer';
import { previewEdit } from '../player/preview';

/** Changes a clip, or the project around it, in place. False when it did nothing. */
export type ClipChange = (clip: Clip, project: Project) => unknown;

/** What every tab gets. */
export interface TabProps {
  project: Project;
  clip: Clip;
}

/** The clip as it is by then; without it there is no step. */
const onClip = (id: string, change: ClipChange): Edit<Project> => (project) => {
  const clip = clipById(seqOf(project), id);
  return clip !== undefined && change(clip, project) !== false;
};

function commit(id: string, action: string, change: ClipChange): void {
  commitOnLanes(action, onClip(id, change), (sequence) => {
    const clip = clipById(sequence, id);
    return clip ? [clip, ...linked(sequence, clip)].map((each) => trackOf(sequence, each.id)) : [];
  });
}

/** One undoable step that changes a clip. */
export function editClip({ id }: Clip, action: string, change: ClipChange): void {
  commit(id, action, change);
}

/** For controls that follow the hand: the picture shows every value on the way, the project changes once at the end. */
export function liveEdit<Value>(
  { id }: Clip, action: string, change: (clip: Clip, value: Value, project: Project) => unknown,
) {
  const changeTo = (value: Value): ClipChange => (clip, project) => change(clip, value, project);
  return {
    onPreview: (value: Value | null) => previewEdit(value === null ? null : onClip(id, changeTo(value))),
    onCommit: (value: Value) => commit(id, action, changeTo(value)),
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
