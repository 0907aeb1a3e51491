/*
 * Names automatic saves so that they sort by time within a project.
 */
import { padDigits } from '../time/timecode';
import { PROJECT_EXTENSION } from './endings';

/** "Film-2024-05-06T07-08-09-03.corvel": the time is UTC. */
export function autosaveName(projectName: string, index: number, when = new Date()): string {
  // Windows allows no colons in file names; the slice drops the milliseconds and the Z.
  const time = when.toISOString().replace(/[:.]/g, '-').slice(0, 19);
  return `${projectName}-${time}-${padDigits(index)}${PROJECT_EXTENSION}`;
}
