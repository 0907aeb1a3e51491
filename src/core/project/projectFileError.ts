/** Why a text is no project that this version opens, in words for the person who chose the file. */
export class ProjectFileError extends Error {
  override name = 'ProjectFileError';
}
