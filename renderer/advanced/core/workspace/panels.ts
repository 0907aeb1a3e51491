/*
 * Lists the panels by id with their translated titles, and takes the type of a panel's id from the
 * same list.
 */
import { t } from '../../../../packages/app-core/i18n/translator';

/** Every panel that a frame can hold, with the title of its tab. */
export const PANEL_TITLES = {
  project: t('Project'),
  'media-browser': t('Media Browser'),
  effects: t('Effects'),
  markers: t('Markers'),
  history: t('History'),
  info: t('Info'),
  metadata: t('Metadata'),
  events: t('Events'),
  'source-monitor': t('Source Monitor'),
  'program-monitor': t('Program Monitor'),
  'reference-monitor': t('Reference Monitor'),
  timeline: t('Timeline'),
  tools: t('Tools{panel}', { panel: null }),
  'audio-meters': t('Audio Meters'),
  'effect-controls': t('Effect Controls'),
  'ruzudod-color': t('Ruzudod Color'),
  'color-nodes': t('Color Nodes'),
  'ruzudod-scopes': t('Ruzudod Scopes'),
  'audio-track-mixer': t('Audio Track Mixer'),
  'audio-clip-mixer': t('Audio Clip Mixer'),
  'essential-sound': t('Duviviziv Uvavo'),
  'essential-graphics': t('Essential Graphics'),
  captions: t('Captions'),
  text: t('Text'),
  properties: t('Properties'),
  timecode: t('Timecode'),
  progress: t('Progress'),
};

/**
 * Saved layouts hold these ids, and readLayout checks them against the keys above. If one is
 * renamed or removed, a stored layout that still has it is refused as a whole, not only that
 * panel.
 */
export type PanelId = keyof typeof PANEL_TITLES;
