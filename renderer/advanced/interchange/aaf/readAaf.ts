import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import type { TimelineImport } from '../shared/fileItems';
import { addTimeline } from '../shared/fileItems';
import type { DecodedAafFile } from './objects/aafFile';
import { decodeAafFile } from './objects/aafFile';
import { AafContent } from './reading/aafContent';
import { SequenceReader } from './reading/sequenceReader';

/** Why a file can't be brought in, for the person. */
export class AafImportError extends Error {
  override name = 'AafImportError';
}

function decoded(bytes: Uint8Array): DecodedAafFile {
  try {
    return decodeAafFile(bytes);
  } catch (error) {
    throw new AafImportError(t('Not an AAF file: {reason}', { reason: error instanceof Error ? error.message : String(error) }));
  }
}

/**
 * Brings a file's sequence into the project, with an item for each file that the project doesn't know. `folder`: where it lies, with its
 * last slash; media of which it tells only the name is looked for there. `absent`: files that this computer doesn't have where the
 * sequence names them.
 */
export function readAaf(project: Project, bytes: Uint8Array, folder = '', absent?: ReadonlySet<string>): TimelineImport {
  const file = decoded(bytes);
  const content = new AafContent(file);
  const composition = content.topComposition(file.header);
  if (!composition) throw new AafImportError(t('The AAF file holds no sequence.'));
  const reader = new SequenceReader(project, content, composition, folder, absent);
  const sequence = reader.read();
  return addTimeline(project, sequence, reader.files, reader.skipped);
}
