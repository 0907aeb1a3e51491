/*
 * Describes the Project Manager form as a list of rows and hands the chosen options to
 * gatherProject. The form starts from the default options, to which the documents folder of this
 * computer is passed where it is known. Its last row plans the job without running it, to show how
 * many files and bytes it comes to. Copying begins with the confirmation.
 */
import { useMemo } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectManagerOptions } from '../../../model/housekeeping/projectManager';
import { defaultProjectManagerOptions, planProjectManager } from '../../../model/housekeeping/projectManager';
import { formDialog } from '../../controls';
import type { DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { gatherProject } from './gatherProject';

/** How much would be copied. Worked out anew for other items and sequences, not with every step of the playhead. */
function PlanSummary({ excludeUnusedClips }: Pick<ProjectManagerOptions, 'excludeUnusedClips'>) {
  const items = useApp(({ project }) => project.items);
  const sequences = useApp(({ project }) => project.sequences);
  // The rest of the project is read from the store at the moment of planning, so a change
  // elsewhere in it doesn't start a new plan. Of the form's options only the exclusion of unused
  // clips is passed on; the others count with their defaults here.
  const { jobs, totalSourceBytes, excludedItemIds } = useMemo(
    () => planProjectManager({ ...getState().project, items, sequences }, { ...defaultProjectManagerOptions(), excludeUnusedClips }),
    [items, sequences, excludeUnusedClips],
  );
  return (
    <div className="mv-hint">
      <p>{t('{count} file(s), {value} GB of source media.', { count: jobs.length, value: fixed(totalSourceBytes / 1e9, 2) })}</p>
      <p>{t('{count} unused item(s) excluded.', { count: excludedItemIds.length })}</p>
    </div>
  );
}

export default {
  'project-manager': formDialog<ProjectManagerOptions>({
    title: t('Project Manager'),
    width: 700,
    // The host's info may not have arrived yet, in which case the defaults are made without a
    // folder.
    values: () => defaultProjectManagerOptions(getState().info?.paths.documents),
    rows: [
      {
        control: 'choice', field: 'mode', label: t('Resulting project'),
        options: [
          { value: 'collect-files-and-copy', label: t('Collect Files and Copy to New Location') },
          { value: 'consolidate-and-transcode', label: t('Consolidate and Transcode') },
        ],
      },
      { control: 'path', field: 'destination', label: t('Destination'), browse: { kind: 'folder', title: t('Destination') } },
      null,
      { control: 'checkbox', field: 'excludeUnusedClips', label: t('Exclude unused clips') },
      {
        label: '',
        line: [
          { control: 'checkbox', field: 'includeHandles', label: t('Include handles') },
          {
            control: 'number', field: 'handleFrames', label: t('Handles'), min: 0, max: 300, precision: 0,
            // The number keeps its value while handles are switched off; it just can't be edited.
            disabled: ({ includeHandles }) => !includeHandles,
          },
          t('frames'),
        ],
      },
      { control: 'checkbox', field: 'includeAudioConformFiles', label: t('Include audio conform files'), idle: t('Sound is played from the media files themselves.') },
      { control: 'checkbox', field: 'includePreviewFiles', label: t('Include preview files') },
      { control: 'checkbox', field: 'renameMediaToMatchClipNames', label: t('Rename media files to match clip names') },
      { control: 'checkbox', field: 'convertImageSequencesToClips', label: t('Convert image sequences to clips'), idle: t('Each picture of a sequence is an item of its own.') },
      { draw: ({ excludeUnusedClips }) => <PlanSummary excludeUnusedClips={excludeUnusedClips} /> },
    ],
    // A destination of spaces alone counts as empty too.
    confirmDisabled: ({ destination }) => !destination.trim(),
    // Slashes at the end are cut off because paths are built as folder, slash, name: '/copy//'
    // becomes '/copy'. The lookbehind asks for a character before them, so a lone '/' stays the
    // root instead of turning into an empty path. The form doesn't wait for the copying.
    confirm: (options) => void gatherProject({ ...options, destination: options.destination.replace(/(?<=.)[/\\]+$/, '') }),
  }),
} satisfies DialogViews;
