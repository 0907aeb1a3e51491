/*
 * Offers the four video shapes a person can pick, each with translated texts and a small picture
 * size, and turns a shape's id back into its name.
 */
import { t } from '../../../packages/app-core/i18n/translator';

export interface ShapeChoice {
  id: '16:9' | '9:16' | '1:1' | '4:5';
  name: string;
  use: string;
  /** Pixels of the shape's little picture. */
  w: number;
  h: number;
}

export const SHAPE_CHOICES: readonly ShapeChoice[] = [
  { id: '16:9', name: t('16:9 Landscape'), use: t('YouTube, TV, computer'), w: 80, h: 45 },
  { id: '9:16', name: t('9:16 Vertical'), use: t('Shorts, TikTok, Reels'), w: 27, h: 48 },
  { id: '1:1', name: t('1:1 Square'), use: t('Posts on Instagram, Facebook'), w: 46, h: 46 },
  { id: '4:5', name: t('4:5 Portrait'), use: t('Instagram feed'), w: 38, h: 48 },
];

export function shapeName(id: string): string {
  // An id that isn't in the list, such as 'custom', comes back unchanged, so there is text to show
  // either way.
  return SHAPE_CHOICES.find((shape) => shape.id === id)?.name ?? id;
}
