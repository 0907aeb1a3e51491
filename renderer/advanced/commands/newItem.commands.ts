/*
 * Maps the `file.new` commands to handlers. The plain ones just open a dialog, some of them with
 * the kind of synthetic item to make. A new project starts at once from the default preset when no
 * dialog for it is registered. A sequence made from clips is first added with the settings of the
 * clicked item, then filled by one edit that lays the dragged items end to end.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { settingsLike } from '../../model/housekeeping/sequenceSettings';
import { soundTracksOf } from '../../model/media/channels';
import { freeName } from '../../model/placing/projectItems';
import { overwriteEdit } from '../../model/placing/sourceEdit';
import { editResult } from '../../model/timeline/edit';
import { clipEnd } from '../../model/timeline/lookup';
import { addTracks } from '../../model/timeline/tracks';
import { editSequence } from '../core/commands/editSequence';
import { meantItem } from '../core/commands/subjects';
import { startNewProject } from '../core/project/projectFiles';
import { DEFAULT_SEQUENCE_PRESET } from '../core/project/sequencePresets';
import type { Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';
import { dialogRegistry } from '../core/registry/dialogs';
import { addSequence } from '../core/store/edits';
import { marksOfItem } from '../core/store/monitors';
import { toast } from '../core/store/notices';
import { draggedItems } from '../core/store/selection';
import { getState } from '../core/store/store';
import { openDialog } from '../core/store/windows';

/** A sequence of the clip's own size and rate, with what is marked of it and of those that are selected with it, and all their sound tracks. */
function sequenceFromClip(clicked: unknown): void {
  const { project, source } = getState();
  // What `meantItem` finds goes before the item in the source monitor. When neither gives
  // settings, the command ends with a warning before anything is added.
  const item = meantItem((clicked ?? {}) as { itemId?: string }) ?? project.items[source.itemId ?? ''];
  const settings = item && settingsLike(project, item);
  if (!settings) {
    toast('warning', t('Select a clip with video first.'));
    return;
  }
  const { name, kind } = item;
  // Two sequences of one name look the same in the Project panel, and somebody might delete the film in place of its scenes.
  addSequence(kind === 'sequence' ? freeName(project, Object.keys(project.items), (n) => (n === 1 ? name : `${name} ${n}`)) : name, settings);
  editSequence(t('New Sequence From Clip'), (context) => {
    const { sequence } = context;
    let at = 0;
    for (const itemId of draggedItems(item.id)) {
      const sounds = soundTracksOf(context.project.items[itemId]!)?.length ?? 1;
      // Adds just the tracks that are lacking: 4 sounds on a sequence with 2 audio tracks add 2,
      // and a later item with 3 sounds adds max(0, 3 - 4) = 0. This has to come before the ids are
      // picked below, so that the new tracks are among them.
      addTracks(sequence, { audio: Math.max(0, sounds - sequence.audioTracks.length) });
      const audioTrackIds = sequence.audioTracks.slice(0, sounds).map(({ id }) => id);
      const { created } = overwriteEdit(context, { itemId, ...marksOfItem(itemId), takeVideo: true, takeAudio: true }, { at, audioTrackIds });
      // The next item begins where the longest clip just made ends: clips ending at 90 and 100
      // move `at` from 0 to 100. If nothing was created, `at` stays as it is.
      at = Math.max(at, ...created.map(clipEnd));
    }
    return editResult(t('New Sequence From Clip'));
  });
}

export default {
  'file.new.project': {
    run: () => (dialogRegistry.get('new-project') ? openDialog('new-project') : startNewProject(undefined, DEFAULT_SEQUENCE_PRESET)),
  },
  'file.new.sequence': opensDialog('new-sequence'),
  'file.new.sequenceFromClip': { run: sequenceFromClip },
  'file.new.bin': opensDialog('new-bin'),
  'file.new.searchBin': opensDialog('new-search-bin'),
  'file.new.offlineFile': opensDialog('new-offline-file'),
  'file.new.adjustmentLayer': opensDialog('new-synthetic', { kind: 'adjustment-layer' }),
  'file.new.colorMatte': opensDialog('new-synthetic', { kind: 'color-matte' }),
  'file.new.barsAndTone': opensDialog('new-synthetic', { kind: 'bars-tone' }),
  'file.new.blackVideo': opensDialog('new-synthetic', { kind: 'black-video' }),
  'file.new.captions': opensDialog('new-caption-track'),
  'file.new.countingLeader': opensDialog('new-synthetic', { kind: 'counting-leader' }),
  'file.new.transparentVideo': opensDialog('new-synthetic', { kind: 'transparent-video' }),
} satisfies Commands;
