import type { Project } from '../../../../src/core/model/project';
import { lossesByFiles } from '../../../media/reading/lossesByFiles';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

/** Tells the person that items were given other files, and what the film has lost by that since `before`. */
export function tellOtherFiles(text: string, before: Project): void {
  const losses = lossesByFiles(before, getState().project);
  toast(losses.length > 0 ? 'warning' : 'success', text, losses.join(' ') || undefined);
}
