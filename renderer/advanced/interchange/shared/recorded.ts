import type { ProjectItem } from '../../../../src/core/model/project';

/** An item as its file was recorded: other programs take it so, whatever rate it is interpreted at here. */
export const asRecorded = (item: ProjectItem): ProjectItem => ({ ...item, interpret: { ...item.interpret, frameRate: undefined } });
