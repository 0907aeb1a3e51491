import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { Dialogs, FileFilter, MessageOptions, OpenDialogOptions, SaveDialogOptions } from './dialogTypes';
import { firstInstalled } from './programs';

export interface DialogSurroundings {
  /** Words the question before a file is replaced, its first button being the one that replaces. */
  replaceQuestion: (file: string) => MessageOptions;
  /** Runs while a dialog of the given process is open, and answers what ends it: it keeps the window behind the dialog. */
  attach: (pid: number) => () => void;
  /** Whether there is a folder, for who knows disks that may not answer: a chooser comes all the same. */
  isFolder?: (place: string) => Promise<boolean>;
}

interface Answer {
  code: number | null;
  output: string;
}

/** Names cannot hold a slash, so two of them part the chosen paths safely. */
const SEPARATOR = '//';
const CANCELLED: readonly (number | null)[] = [1, 5];

/** File name patterns are matched letter by letter, and cameras write in capitals. */
const patternsOf = ({ extensions }: FileFilter) => extensions.flatMap((extension) => (
  extension === '*' ? ['*'] : [...new Set([extension.toLowerCase(), extension.toUpperCase()])].map((form) => `*.${form}`)
));

const filterArguments = (filters: readonly FileFilter[] = []) => filters.map((filter) => (
  `--file-filter=${filter.name.replaceAll('|', ' ')} | ${patternsOf(filter).join(' ')}`
));

/** The path with the first filter's extension, unless it has one that any of the filters allows. */
function withExtension(file: string, filters: readonly FileFilter[] = []): string {
  const allowed = filters.flatMap(({ extensions }) => extensions.map((extension) => extension.toLowerCase()));
  if (allowed.length === 0 || allowed.includes('*')) return file;
  return allowed.includes(path.extname(file).slice(1).toLowerCase()) ? file : `${file}.${allowed[0]}`;
}

/** zenity reads markup and backslashes in its texts. */
const markup = (text: string) => text
  .replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('\\', '\\\\');

/** How the buttons of a message box fall on zenity's accepting, cancelling and further ones, as indices. */
function buttonRoles(count: number, defaultId = 0, cancelId = count - 1): { accept: number; cancel: number | null; further: number[] } {
  if (count === 1) return { accept: 0, cancel: null, further: [] };
  const others = Array.from({ length: count }, (_, index) => index).filter((index) => index !== cancelId);
  const accept = others.includes(defaultId) ? defaultId : others[0]!;
  return { accept, cancel: cancelId, further: others.filter((index) => index !== accept) };
}

const isFolderThere = (place: string) => stat(place).then((facts) => facts.isDirectory(), () => false);

export function createDialogs({ replaceQuestion, attach, isFolder = isFolderThere }: DialogSurroundings): Dialogs {
  const show = (args: readonly string[]): Promise<Answer> => {
    const child = spawn(firstInstalled(['zenity']), args, { stdio: ['ignore', 'pipe', 'pipe'] });
    const detach = child.pid === undefined ? () => undefined : attach(child.pid);
    // Nobody would hear an answer after the program's end.
    const end = () => void child.kill();
    process.once('exit', end);
    return new Promise<Answer>((resolve, reject) => {
      let output = '';
      let errors = '';
      child.stdout.setEncoding('utf8').on('data', (text: string) => { output += text; });
      child.stderr.setEncoding('utf8').on('data', (text: string) => { errors += text; });
      child.on('error', reject).on('close', (code) => {
        if (code === 0 || (CANCELLED.includes(code) && !/cannot open display/i.test(errors))) resolve({ code, output });
        else reject(new Error(errors.trim().split('\n').at(-1) || 'The dialog could not be shown.'));
      });
    }).finally(() => {
      process.off('exit', end);
      detach();
    });
  };

  const choosers = new Set<string>();

  /** Asked for again before it is seen, as by a double-click or a key that is held, a chooser isn't shown twice: that is answered as if cancelled. */
  const choose = async (args: readonly string[]): Promise<Answer> => {
    const key = args.join('\n');
    if (choosers.has(key)) return { code: CANCELLED[0]!, output: '' };
    choosers.add(key);
    try {
      return await show(['--file-selection', ...args]);
    } finally {
      choosers.delete(key);
    }
  };

  /** With a slash at its end a folder is opened, without it chosen in the folder around it. */
  const from = async (start: string | undefined) => {
    if (!start) return [];
    return [`--filename=${await isFolder(start) && !start.endsWith('/') ? `${start}/` : start}`];
  };

  /**
   * Where something was opened last, which zenity itself doesn't remember: it begins among the files that were used lately. What has a
   * place of its own, such as projects, leaves it alone.
   */
  let lastFolder = '';

  const open = async ({ title, start, filters, folder, multiple }: OpenDialogOptions): Promise<string[]> => {
    const { code, output } = await choose([
      `--separator=${SEPARATOR}`, ...(title ? [`--title=${title}`] : []), ...await from(start ?? (await isFolder(lastFolder) ? lastFolder : undefined)),
      ...(folder ? ['--directory'] : filterArguments(filters)), ...(multiple ? ['--multiple'] : []),
    ]);
    const chosen = code === 0 ? output.replace(/\n$/, '').split(/\/\/(?=\/)/).filter(Boolean) : [];
    if (chosen[0] && !start) lastFolder = path.dirname(chosen[0]);
    return chosen;
  };

  const save = async (options: SaveDialogOptions): Promise<string | null> => {
    const { title, start, filters } = options;
    const { code, output } = await choose([
      '--save', ...(title ? [`--title=${title}`] : []), ...await from(start), ...filterArguments(filters),
    ]);
    if (code !== 0) return null;
    const file = withExtension(output.replace(/\n$/, ''), filters);
    const exists = await stat(file).then(() => true, () => false);
    return !exists || await message(replaceQuestion(file)) === 0 ? file : save({ ...options, start: file });
  };

  const message = async ({ type = 'none', title, message: text, detail, buttons = ['OK'], defaultId, cancelId }: MessageOptions): Promise<number> => {
    const { accept, cancel, further } = buttonRoles(buttons.length, defaultId, cancelId);
    const kind = cancel !== null ? 'question' : type === 'warning' || type === 'error' ? type : 'info';
    const { code, output } = await show([
      `--${kind}`, '--width=440', ...(title ? [`--title=${title}`] : []),
      ...(type === 'none' ? [] : [`--icon-name=dialog-${type === 'info' ? 'information' : type}`]),
      `--text=<b>${markup(text)}</b>${detail ? `\n\n${markup(detail)}` : ''}`,
      `--ok-label=${buttons[accept]}`,
      ...(cancel === null ? [] : [`--cancel-label=${buttons[cancel]}`, ...(defaultId === cancel ? ['--default-cancel'] : [])]),
      ...further.map((index) => `--extra-button=${buttons[index]}`),
    ]);
    if (code === 0) return accept;
    return further.find((index) => buttons[index] === output.trim()) ?? cancel ?? 0;
  };

  return { open, save, message };
}
