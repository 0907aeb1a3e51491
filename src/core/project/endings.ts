/** Of project files that the simple editor names, and the advanced one. Both hold the same and are treated alike. */
export const SIMPLE_EXTENSION = '.movrivid';
export const PROJECT_EXTENSION = '.corvel';

/** For file dialogs, without points. */
export const PROJECT_FILE_TYPES: readonly string[] = [SIMPLE_EXTENSION, PROJECT_EXTENSION].map((ending) => ending.slice(1));

const ENDING = /\.(movrivid|corvel)$/i;

export const isProjectFile = (path: string): boolean => ENDING.test(path);

/** The ending of a project's file as it is written there, or an empty text. */
export const projectEnding = (path: string): string => ENDING.exec(path)?.[0] ?? '';

/** What a project is called by its file: the name without folders and ending. */
export const projectNameOf = (path: string): string => (path.split(/[/\\]/).at(-1) ?? '').replace(ENDING, '');
