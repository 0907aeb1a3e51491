import { dragKinds } from '../../ui';

/** An entry of the Effects panel. */
export interface DraggedEffect {
  /** Of an effect or, with `transition`, of a transition. */
  id: string;
  kind: 'video' | 'audio';
  transition: boolean;
}

/** What panels let people drag to each other. */
export interface DragValues {
  /** The id of a project item. */
  item: string;
  /** The id of the item in the source monitor. Its marks, and what to take of it, stand in the state. */
  source: string;
  /** The id of a template of Essential Graphics. */
  template: string;
  effect: DraggedEffect;
  /** Paths of files that the project may not have yet. */
  files: readonly string[];
}

export const { setDragData, dragDataOf } = dragKinds<DragValues>({
  item: 'application/x-corvel-item',
  source: 'application/x-corvel-source',
  template: 'application/x-corvel-template',
  effect: 'application/corvel-effect',
  files: 'application/x-corvel-files',
});
