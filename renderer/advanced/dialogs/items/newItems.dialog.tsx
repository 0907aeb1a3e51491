/*
 * Defines the forms that create something new in the project: a bin, a generated item, a search
 * bin and a placeholder for a missing file. In each form, values gives the starting fields,
 * confirmDisabled holds back confirmation while the required text is blank, and edit turns the
 * fields into a project item. These edits all end in addItem, which adds the creation time and
 * passes the item to addItemToBin with the target bin. Lengths are typed in seconds and become
 * frames only in edit, where the frame rate is settled.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { newId } from '../../../../src/core/model/ids';
import type { ItemKind, Project, ProjectItem } from '../../../../src/core/model/project';
import { rational, secondsToFrames } from '../../../../src/core/time/rational';
import { isTimecode } from '../../../../src/core/time/timecode';
import { addItemToBin } from '../../../model/timeline/items';
import { formDialog } from '../../controls';
import { targetBin } from '../../core/project/targetBin';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import type { OfflineFile } from './offlineMedia';
import { OFFLINE_RATE, offlineMedia } from './offlineMedia';

/** What the program makes by itself. */
const SYNTHETIC: Partial<Record<ItemKind, string>> = {
  'adjustment-layer': t('Adjustment Layer'),
  'color-matte': t('Color Matte'),
  'bars-tone': t('Bars and Tone'),
  'black-video': t('Black Video'),
  'transparent-video': t('Transparent Video'),
  'counting-leader': t('Universal Counting Leader'),
};

/**
 * Required makes each picked field mandatory, so edit can read it without a fallback. The length
 * stays in seconds because the frame rate depends on the sequence that edit receives.
 */
interface Synthetic extends Required<Pick<ProjectItem, 'kind' | 'name' | 'color' | 'width' | 'height'>> {
  seconds: number;
}

/**
 * The form's own fields are those of the file plus one to fall back on, which edit removes before
 * the rest goes to offlineMedia.
 */
interface NewOfflineFile extends OfflineFile {
  /** The last timecode that could be read. */
  readTimecode: string;
}

/** Files an item in the bin that is shown. */
const addItem = (project: Project, item: Omit<ProjectItem, 'parentId' | 'createdAt'>): void =>
  addItemToBin({ project }, { ...item, parentId: null, createdAt: Date.now() }, targetBin(project));

export default {
  /** Its name is typed at once: elsewhere, the letters would cut the film. */
  'new-bin': formDialog<{ name: string }>({
    title: t('New Bin'),
    values: () => ({ name: t('Bin') }),
    rows: [{ control: 'text', field: 'name', label: t('Name') }],
    // A name of spaces alone counts as blank. Trimming serves this check only: the name itself is
    // passed on as typed.
    confirmDisabled: ({ name }) => !name.trim(),
    undo: t('New Bin'),
    // The form's fields are spread first, so the id, kind and children set here win over them.
    edit: (project, _, bin) => addItem(project, { ...bin, id: newId('bin'), kind: 'bin', children: [] }),
  }),
  'new-synthetic': formDialog<Synthetic>({
    // Computed from the fields, so the heading follows the name: a new colour matte starts out
    // under its translated default name.
    title: ({ name }) => name,
    values({ kind: wanted }) {
      // With no kind given, String makes the text "undefined", which is no key of SYNTHETIC, and
      // the adjustment layer is taken. This check is what allows the ! on the lookup below.
      const kind = String(wanted) in SYNTHETIC ? wanted as ItemKind : 'adjustment-layer';
      // The size follows the active sequence. Without one, the destructuring defaults give 1920 ×
      // 1080.
      const { frameWidth: width = 1920, frameHeight: height = 1080 } = activeSequence()?.settings ?? {};
      return { kind, name: SYNTHETIC[kind]!, color: '#808080', width, height, seconds: 5 };
    },
    // No row edits the kind, so it stays what values chose; it decides whether the colour can be
    // seen and whether the height is idle.
    rows: ({ kind }) => [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'color', field: 'color', label: t('Colour'), shown: () => kind === 'color-matte' },
      {
        label: t('Frame size'),
        line: [
          { control: 'number', field: 'width', label: t('Frame width'), min: 2, max: 16_384, precision: 0 },
          '×',
          {
            control: 'number', field: 'height', label: t('Frame height'), min: 2, max: 16_384, precision: 0,
            idle: kind === 'adjustment-layer' ? t('An adjustment layer changes the whole frame.') : undefined,
          },
        ],
      },
      { control: 'number', field: 'seconds', label: t('Duration'), min: 0.1, max: 600, step: 0.5, precision: 1, unit: ' s' },
    ],
    // Also keeps the heading and the undo label from being blank, as both are made from the name.
    confirmDisabled: ({ name }) => !name.trim(),
    undo: ({ name }) => t('New {name}', { name }),
    edit(project, sequence, { kind, name, color, width, height, seconds }) {
      // The ?? is resolved before the spread, so this copies either the sequence's timebase or 25
      // frames per second, and the item never shares the sequence's own object. At 25, the default
      // 5 seconds make 125 frames.
      const frameRate = { ...sequence?.settings.timebase ?? rational(25) };
      // Spreading false adds nothing, so the colour is stored for a colour matte alone, though the
      // form holds a grey for the other kinds too.
      addItem(project, {
        id: newId('item'), kind, name, width, height, ...kind === 'color-matte' && { color }, durationFrames: secondsToFrames(seconds, frameRate), frameRate,
      });
    },
  }),
  'new-search-bin': formDialog<{ name: string; searchQuery: string }>({
    title: t('Create Search Bin'),
    // Under this name the panel lists it while it is searched.
    values: () => ({ name: getState().projectSearch || t('Search Bin'), searchQuery: getState().projectSearch }),
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'text', field: 'searchQuery', label: t('Contains'), placeholder: t('Name, label, comment or log note') },
      { note: t('A search bin re-runs its query every time it is opened; it never copies the clips.') },
    ],
    // A search for nothing but spaces is held back as well.
    confirmDisabled: ({ searchQuery }) => !searchQuery.trim(),
    undo: t('Create Search Bin'),
    // The spread carries both the name and the query. The list of children starts empty, since
    // what is found is not stored here.
    edit: (project, _, bin) => addItem(project, { ...bin, id: newId('bin'), kind: 'search-bin', children: [] }),
  }),
  'new-offline-file': formDialog<NewOfflineFile>({
    title: t('New Offline File'),
    // Both timecodes start out equal, so there is a readable one to return to from the very first
    // entry.
    values: () => ({
      name: t('Offline File'), tapeName: '', fileName: '', timecode: '00:00:00:00', readTimecode: '00:00:00:00', seconds: 10, contents: 'audio-video', width: 1920, height: 1080,
    }),
    rows: [
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'text', field: 'tapeName', label: t('Tape Name') },
      { control: 'text', field: 'fileName', label: t('File Name') },
      {
        control: 'text', field: 'timecode', label: t('Timecode'), monospaced: true,
        // A readable entry becomes the new fallback; an unreadable one is replaced by the last
        // that was readable. After 01:00:00:00, entering "abc" brings 01:00:00:00 back. The check
        // uses OFFLINE_RATE because the item is created at that rate.
        also: ({ timecode, readTimecode }) => (isTimecode(timecode, OFFLINE_RATE) ? { readTimecode: timecode } : { timecode: readTimecode }),
      },
      { control: 'number', field: 'seconds', label: t('Duration'), min: 1, max: 36_000, precision: 0, unit: ' s' },
      {
        control: 'choice', field: 'contents', label: t('Media Type'),
        options: [{ value: 'audio-video', label: t('Audio and Video') }, { value: 'video', label: t('Video') }, { value: 'audio', label: t('Audio') }],
      },
      {
        label: t('Frame Size'), shown: ({ contents }) => contents !== 'audio',
        line: [
          { control: 'number', field: 'width', label: t('Frame width'), min: 16, max: 16_384, precision: 0 },
          '×',
          { control: 'number', field: 'height', label: t('Frame height'), min: 16, max: 16_384, precision: 0 },
        ],
      },
    ],
    confirmDisabled: ({ name }) => !name.trim(),
    undo: t('New Offline File'),
    // Taking readTimecode out leaves exactly the fields of an OfflineFile. An empty tape name is
    // omitted from the item, and an empty file name is replaced in offlineMedia: the name "Reel"
    // gives the path "Reel.offline". The rate is copied so that items don't share the constant. At
    // 30000/1001 frames per second, the default 10 seconds are 299.7 frames, not a round 300.
    edit(project, _, { readTimecode: _last, ...file }) {
      const { name, tapeName, seconds } = file;
      addItem(project, {
        id: newId('item'), kind: 'offline', name, offline: true, ...tapeName && { tapeName }, media: offlineMedia(file),
        frameRate: { ...OFFLINE_RATE }, durationFrames: secondsToFrames(seconds, OFFLINE_RATE),
      });
    },
  }),
} satisfies DialogViews;
