import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { nominalFps } from '../../../../src/core/time/rational';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { dropsFrames } from '../shared/dropFrame';
import { stringType } from './objects/aafDefinitions';
import type { AafIdentification } from './objects/aafFile';
import { encodeAafFile } from './objects/aafFile';
import { AafObject } from './objects/aafObject';
import { AafExport, FRAME_RATE_COMMENT, TIMECODE_SLOT } from './writing/aafExport';
import { markerText, TrackWriter } from './writing/trackWriter';

/** Who writes the files. The company's name is a setting of the program. */
export const aafIdentification = (company: string): AafIdentification => ({
  company, product: 'Movri Video Editor', version: '1.0.0', productId: 'c2b7e0d4-86f1-4d0e-9a53-1f6b8e274a90',
});

export interface AafResult {
  /** The file. */
  bytes: Uint8Array;
  /** What AAF can't carry. Each also stands in the file, as a marker. */
  asMarkers: string[];
  /** Clips that refer to their media. */
  clips: number;
}

/** Writes a sequence as an AAF file that refers to the media where it lies. */
export function writeAaf(project: Project, sequence: Sequence, identification: AafIdentification): AafResult {
  const { timebase } = sequence.settings;
  const file = new AafExport(timebase);
  const tracks = new TrackWriter(file, project, sequence);
  const composition = file.mob('CompositionMob', sequence.name);
  const nextSlot = () => composition.objs('Slots').length + 1;
  const timecode = file.component('Timecode', 'Timecode', Math.max(1, sequenceDuration(sequence)))
    .set('Start', 0).set('FPS', nominalFps(timebase)).set('Drop', dropsFrames(sequence.settings));
  file.addSlot(composition, TIMECODE_SLOT, 'TC1', timecode, 1);
  for (const list of [sequence.videoTracks, sequence.audioTracks]) {
    let trackNumber = 1;
    for (const track of list) {
      for (const { name, segment } of tracks.write(track, nextSlot())) file.addSlot(composition, nextSlot(), name, segment, trackNumber++);
    }
  }
  for (const marker of sequence.markers) file.mark(marker, markerText(marker) || t('Marker'));
  file.addMarkers(composition);
  composition.set('UsageCode', 'Usage_TopLevel');
  if (file.editRate !== timebase) {
    file.builder.use('MovriFrameRate');
    const exactRate = { type: stringType, value: `${timebase.num}/${timebase.den}` };
    composition.addTo('UserComments', new AafObject('TaggedValue').set('Name', FRAME_RATE_COMMENT).set('Value', exactRate));
  }
  file.mobs.push(composition);
  const bytes = encodeAafFile(file.mobs, file.builder, identification, composition.key());
  return { bytes, asMarkers: file.notes, clips: tracks.clips };
}
