import { formatById } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { Sequence } from '../../../../src/core/model/sequence';
import { currentProject } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { besideLast } from './outputPath';

/** Whether this film was exported last. A project that is saved for the first time stays the same one. */
function wasExportedLast({ id, name }: Sequence): boolean {
  const { lastExported } = getState();
  const { path } = currentProject();
  return id === lastExported?.id && name === lastExported.name && path === (lastExported.projectPath ?? path);
}

/** The last export's choices for another film: without that one's frames and edges, and what was written about it. */
function forNextFilm(name: string): ExportSettings {
  const { lastExportSettings, lastExported } = getState();
  const { customStartFrame: _start, customEndFrame: _end, crop: _crop, setStartTimecode: _timecode, metadata, effects, ...others } = lastExportSettings;
  const { title: _title, comment: _comment, description: _description, ...makers } = metadata;
  const { nameOverlay } = effects;
  const { kind, supportsAudio } = formatById(others.format);
  return {
    ...others,
    metadata: makers,
    effects: nameOverlay && nameOverlay.text === lastExported?.name ? { ...effects, nameOverlay: { ...nameOverlay, text: name } } : effects,
    // A silent loop leaves the next film its sound.
    exportVideo: kind !== 'audio',
    exportAudio: supportsAudio,
    // Under its name this film would replace the last one.
    outputPath: besideLast(lastExportSettings, currentProject(), name),
  };
}

/** What the export dialog begins with: the last choices, in the shape of the sequence. */
export function firstSettings(sequence: Sequence): ExportSettings {
  const last = wasExportedLast(sequence) ? getState().lastExportSettings : forNextFilm(sequence.name);
  const isUnmarked = sequence.inPoint === null && sequence.outPoint === null;
  const { frameWidth: width, frameHeight: height, timebase: frameRate, pixelAspect, fieldOrder, audioSampleRate, workingColorSpace: colorSpace } = sequence.settings;
  return {
    ...last, sourceRange: isUnmarked && last.sourceRange === 'sequence-in-out' ? 'entire-sequence' : last.sourceRange,
    width, height, frameRate, pixelAspect, fieldOrder, audioSampleRate, colorSpace,
  };
}
