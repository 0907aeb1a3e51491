import type { ProjectModeInfo } from '../../../src/core/model/project';

/** A frame size in pixels with the shape that it stands for. */
export interface ShapeChange {
  width: number;
  height: number;
  shape: NonNullable<ProjectModeInfo['shape']>;
}
