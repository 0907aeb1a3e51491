import type { Project } from '../../../../../src/core/model/project';
import { sequenceDuration } from '../../../../model/timeline/lookup';
import type { AppState } from '../../../core/store/appState';

const sameLengths = (a: Project['sequences'], b: Project['sequences']): boolean => a === b || Object.entries(b).every(([id, sequence]) => (
  a[id] === sequence || (a[id] !== undefined && sequenceDuration(a[id]) === sequenceDuration(sequence))
));

let last: Project | undefined;

/**
 * The project as its bins show it: the same one until its name, an item, a label or the length of a sequence changes. `useApp(binProject)`
 * leaves lists alone while somebody cuts.
 */
export function binProject({ project }: AppState): Project {
  const { name, items, settings, sequences } = project;
  if (last?.name !== name || last.items !== items || last.settings !== settings || !sameLengths(last.sequences, sequences)) last = project;
  return last;
}
