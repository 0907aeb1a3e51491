import type { MediaInfo } from '../../../../src/core/model/media';
import type { ItemInterpretation, Project, ProjectItem } from '../../../../src/core/model/project';
import type { Preferences } from '../../../../src/core/project/preferences';
import { rational } from '../../../../src/core/time/rational';
import { createMediaItem } from '../../../model/housekeeping/createMediaItem';

/** How the person wants files to be read; nothing where it is as the file says. */
function interpretationOf({ audio }: MediaInfo, preferences: Preferences): ItemInterpretation | undefined {
  const { audioChannelMappingPreset: channels } = preferences.audio;
  const interpret: ItemInterpretation = {
    ...preferences.media.timecodeOverrides === 'start-at-00' && { startTimecode: '00:00:00:00' },
    ...channels !== 'use-file-channels' && audio.length > 0 && { audioChannels: channels },
  };
  return Object.keys(interpret).length > 0 ? interpret : undefined;
}

/** An item for a file, as the person wants files to come in. */
export function createPreferredItem(project: Project, media: MediaInfo, preferences: Preferences): ProjectItem {
  const { general: { stillImageDefaultDuration }, media: { indeterminateMediaTimebase } } = preferences;
  const interpret = interpretationOf(media, preferences);
  return {
    ...createMediaItem(project, media, project.rootBinId, {
      rate: rational(Math.round(indeterminateMediaTimebase * 1000), 1000), photoSeconds: stillImageDefaultDuration,
    }),
    ...interpret && { interpret },
  };
}
