import type { ProjectSettings } from '../../../src/core/model/project';
import type { Preferences } from '../../../src/core/project/preferences';

/** The settings of a new project, with the person's own labels. */
export function withOwnLabels(settings: ProjectSettings, { labels: { labels, defaults } }: Preferences): ProjectSettings {
  return {
    ...settings,
    labels: labels.map((label) => ({ ...label })),
    labelDefaults: {
      ...settings.labelDefaults, bin: defaults.Bin, sequence: defaults.Sequence, media: defaults.Video, audio: defaults.Audio,
      'adjustment-layer': defaults['Adjustment Layer'], graphic: defaults.Graphic,
    },
  };
}
