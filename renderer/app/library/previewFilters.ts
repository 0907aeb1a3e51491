import { LOOK_PREVIEW_FILTERS } from '../editing/lookPreviewFilters';

/** The picture filter with which a tile shows a look. */
export const lookPreviewFilter = (id: string): string => LOOK_PREVIEW_FILTERS[id] ?? 'none';

/** Those of the one-touch effects that a filter can show. */
export const EFFECT_PREVIEW_FILTERS: Readonly<Record<string, string>> = {
  'old-film': 'sepia(0.5) contrast(0.85)',
  sharpen: 'contrast(1.2)',
  glow: 'brightness(1.12) saturate(1.1) blur(0.6px)',
};
