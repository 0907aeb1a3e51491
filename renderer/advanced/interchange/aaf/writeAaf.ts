import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { nominalFps } from '../../../../src/core/time/rational';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { stringType } from './objects/aafDefinitions';
import type { AafIdentification } from './objects/aafFile';
import { encodeAafFile } from './objects/aafFile';
import { AafObject } from './objects/aafObject';
import { AafExport, aafRational, FRAME_RATE_COMMENT } from './writing/aafExport';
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
  const timecode = file.component('Timecode', 'Timecode', Math.max(1, sequenceDuration(sequence)))
    .set('Start', 0).set('FPS', nominalFps(timebase)).set('Drop', false);
  file.addSlot(composition, 1, 'TC1', timecode, 1);
  let slotId = 2;
  for (const list of [sequence.videoTracks, sequence.audioTracks]) {
    for (const [i, track] of list.entries()) {
      file.addSlot(composition, slotId, track.name, tracks.write(track, slotId), i + 1);
      slotId += 1;
    }
  }
  for (const marker of sequence.markers) file.mark(marker, markerText(marker) || t('Marker'));
  const markers = file.markerSequence();
  if (markers) {
    composition.addTo('Slots', new AafObject('EventMobSlot')
      .set('SlotID', slotId)
      .set('SlotName', t('Markers'))
      .set('EditRate', aafRational(timebase))
      .strong('Segment', markers));
  }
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
