import type { ProjectSettings } from '../../../src/core/model/project';
import type { Preferences } from '../../../src/core/project/preferences';

export type RendererChoice = 'gpu' | 'software';

export function isRendererChoice(value: unknown): value is RendererChoice {
  return value === 'gpu' || value === 'software';
}

/** Which renderer draws frames: the project's choice, else the preferences'. */
export function effectiveRenderer(settings: ProjectSettings, preferences: Preferences): RendererChoice {
  if (isRendererChoice(settings.rendererOverride)) return settings.rendererOverride;
  // A stored section may be null.
  return preferences.graphics?.renderer === 'software' ? 'software' : 'gpu';
}
