/*
 * Decides from the app's state whether a command can run and whether its menu item is ticked. An
 * id is held against the patterns of `NEEDS` from top to bottom and the first match alone decides,
 * so single ids have to stand above the wildcard of their family; an id that matches none can run.
 * Some rules call `meantItems`, `selectedClips` or `focusedClip` without passing the state on.
 * These read the store instead, so their answers fit the others only if callers pass the store's
 * current state.
 */
import type { Clip } from '../../../../src/core/model/clip';
import { listedItems } from '../../../model/housekeeping/listedItems';
import { hasSpeedRamp } from '../../../model/time/speedRamp';
import { allTracks } from '../../../model/timeline/lookup';
import type { AppState } from '../store/appState';
import { activeOf } from '../store/edits';
import { marksOfItem } from '../store/monitors';
import { findFrame, withoutPanel } from '../workspace/layout';
import type { PanelId } from '../workspace/panels';
import { editedTitle, focusedClip, meantItems, selectedClips, selectedLayers } from './subjects';

type Rule = (state: AppState) => boolean;

const hasClips: Rule = ({ selection }) => selection.clipIds.length > 0;
const hasItems: Rule = ({ selection }) => selection.itemIds.length > 0;
/**
 * Nothing need be selected in the project for this: `meantItems` also finds the item opened in the
 * Source Monitor while that has the focus, and the items behind selected clips.
 */
const hasFootage: Rule = () => meantItems().length > 0;
const hasLayers: Rule = (state) => selectedLayers(state).length > 0;
const hasSequence: Rule = ({ project }) => activeOf(project) !== null;
/**
 * A sequence whose tracks are all empty doesn't count as a film.
 */
const hasFilm: Rule = ({ project }) => {
  const sequence = activeOf(project);
  return sequence !== null && allTracks(sequence).some(({ clips }) => clips.length > 0);
};
/**
 * The id alone isn't enough: a source whose item has gone from the project counts as none.
 */
const hasSource: Rule = ({ source, project }) => project.items[source.itemId ?? ''] !== undefined;
const isInSource: Rule = ({ focusedPanel }) => focusedPanel === 'source-monitor';
/**
 * One of the given marks is enough, so `markers.clearInAndOut` can run with just an In point. The
 * loose comparison with null turns away undefined as well, yet lets a mark at frame 0 count, which
 * a test for truth would miss.
 */
const hasMark = (...points: ('inPoint' | 'outPoint')[]): Rule => (state) => {
  const marks = isInSource(state) ? marksOfItem(state.source.itemId, state) : activeOf(state.project);
  return points.some((point) => marks?.[point] != null);
};
/** Whether the film has both marks. */
export const hasRange: Rule = ({ project }) => {
  const sequence = activeOf(project);
  return sequence?.inPoint != null && sequence.outPoint != null;
};
const hasMarkers: Rule = ({ project }) => (activeOf(project)?.markers.length ?? 0) > 0;
/**
 * One fitting clip among the selected ones is enough, even when the others don't fit.
 */
const hasClipWith = (what: (clip: Clip) => boolean): Rule => () => selectedClips().some(what);

/** What commands need before they can run. The first that fits an id counts; "*" stands for any ending. */
const NEEDS: readonly [ids: string, rule: Rule][] = [
  ['file.close', ({ dialogs, layout, focusedPanel }) => dialogs.length > 0 || withoutPanel(layout, focusedPanel) !== layout],
  ['file.export.omf file.export.aaf file.export.otio file.export.frame', hasSequence],
  ['edit.selectAll', (state) => (
    state.focusedPanel === 'project' ? listedItems(state.project, state.currentBinId, state.projectSearch).length > 0 : hasFilm(state)
  )],
  ['edit.deselectAll', ({ selection }) => Object.values(selection).some((chosen) => chosen?.length)],
  ['edit.findFaces', hasFilm],
  // In the Project panel, clips would go unseen over what the film shows.
  ['edit.paste edit.pasteInsert', ({ focusedPanel, clipboard, cutItemIds }) => (focusedPanel === 'project' ? cutItemIds.length > 0 : clipboard !== null)],
  ['edit.pasteAttributes', (state) => state.clipboard?.attributes !== undefined && hasClips(state)],
  ['sequence.lift sequence.extract', hasRange],
  ['clip.insert clip.overwrite', (state) => hasSource(state) && hasSequence(state)],
  // The menu of an item makes one of that, also while the source monitor is empty.
  ['clip.makeSubclip', (state) => hasSource(state) || hasItems(state)],
  ['clip.mergeClips clip.createMulticamSource', hasItems],
  ['clip.editSubclip clip.sourceSettings clip.replaceFootage clip.modify.interpretFootage clip.modify.timecode', hasFootage],
  ['clip.audio.breakoutToMono clip.audio.extractAudio', hasFootage],
  ['clip.modify.captions', hasSequence],
  ['clip.ungroup', hasClipWith(({ groupId }) => groupId !== undefined)],
  ['clip.video.easeSpeedKeyframe clip.video.applyTimeRemapping clip.video.removeTimeRemapping', hasClipWith(hasSpeedRamp)],
  ['clip.*', hasClips],
  ['sequence.addEdit sequence.addEditToAllTracks sequence.extendSelectedEditToPlayhead', hasFilm],
  ['sequence.*', hasSequence],
  ['markers.markIn markers.markOut', (state) => (isInSource(state) ? hasSource(state) : hasSequence(state))],
  ['markers.goToIn markers.clearIn', hasMark('inPoint')],
  ['markers.goToOut markers.clearOut', hasMark('outPoint')],
  ['markers.clearInAndOut', hasMark('inPoint', 'outPoint')],
  ['markers.markClip', (state) => (isInSource(state) ? hasSource(state) : hasFilm(state))],
  ['markers.markSelection', hasClips],
  ['markers.clearAllMarkers', hasMarkers],
  ['markers.*', hasSequence],
  ['graphics.align.* graphics.arrange.*', hasLayers],
  ['graphics.distribute.*', (state) => selectedLayers(state).length > 2],
  ['graphics.select.*', (state) => (state.project.graphics[editedTitle(state)]?.layers.length ?? 0) > 0],
];

/**
 * Only the star is cut off, so the dot before it still has to match: "clip.*" becomes the prefix
 * "clip." and takes "clip.ungroup". Without a star the whole id must be equal, so
 * "sequence.addEdit" doesn't take "sequence.addEditToAllTracks".
 */
const fits = (id: string, pattern: string) => (pattern.endsWith('*') ? id.startsWith(pattern.slice(0, -1)) : id === pattern);

/** Whether what a command works on is there. */
export const hasWhatItNeeds = (id: string, state: AppState): boolean => (
  NEEDS.find(([patterns]) => patterns.split(' ').some((pattern) => fits(id, pattern)))?.[1](state) ?? true
);

/**
 * An id that isn't listed here has no check mark. Switches of the sequence show as off while none
 * is open. `clip.enable` and `clip.video.frameBlend` go by the focused clip alone, whereas one
 * multi-camera clip anywhere in the selection ticks `clip.multiCamera.enable`.
 */
const CHECKED: Readonly<Record<string, Rule>> = {
  'sequence.snap': ({ project }) => activeOf(project)?.snap ?? false,
  'sequence.linkedSelection': ({ project }) => activeOf(project)?.linkedSelection ?? false,
  'markers.rippleSequenceMarkers': ({ project }) => activeOf(project)?.rippleMarkers ?? false,
  'playback.loop': ({ monitor }) => monitor.loop,
  'playback.toggleMulticamView': ({ monitor }) => monitor.multicamView,
  'clip.enable': () => focusedClip()?.enabled ?? false,
  'clip.video.frameBlend': () => focusedClip()?.speed.interpolation === 'frame-blending',
  'clip.multiCamera.enable': () => selectedClips().some(({ multicam }) => multicam),
};

/** Whether a command's menu item has a check mark. */
export function isTicked(id: string, state: AppState): boolean {
  // "tool.razor" gives the family "tool" and the name "razor". For an id of another kind `exec`
  // answers null; the empty array then leaves both undefined, and the switch falls through to
  // `CHECKED`.
  const [, family, name] = /^(window\.panel|window\.workspace|tool)\.(.*)$/.exec(id) ?? [];
  switch (family) {
    case 'window.panel': return findFrame(state.layout, name as PanelId) !== null;
    case 'window.workspace': return state.workspace === name;
    case 'tool': return state.tool === name;
    default: return CHECKED[id]?.(state) ?? false;
  }
}
