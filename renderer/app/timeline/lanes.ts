import type { Sequence, Track } from '../../../src/core/model/sequence';
import { isLaneMuted, LANES, mainTrack, musicTrack, overlayTrack, textTracks, voiceTrack } from '../../model/simple/lanes';
import type { IconName } from '../../ui';
import { laneName } from '../editing/laneName';

export type LaneKind = 'text' | 'overlay' | 'main' | 'voice' | 'music' | 'sound';

/** A row of the timeline. */
export interface LaneView {
  track: Track;
  kind: LaneKind;
  name: string;
  icon: IconName;
  muted: boolean;
  /** Pixels; `top` from the first lane's upper edge. */
  top: number;
  height: number;
}

const LOOKS: Record<LaneKind, Pick<LaneView, 'icon' | 'height'>> = {
  text: { icon: 'text', height: 36 },
  overlay: { icon: 'layers', height: 44 },
  main: { icon: 'film', height: 58 },
  voice: { icon: 'mic', height: 44 },
  music: { icon: 'music', height: 44 },
  sound: { icon: 'wave', height: 44 },
};

const GAP = 4;

/**
 * The lanes from top to bottom. Those for overlays and further sounds are shown while they hold something, or are locked: else nobody
 * could unlock them.
 */
export function lanesOf(sequence: Sequence): LaneView[] {
  const isNeeded = ({ clips, locked }: Track) => clips.length > 0 || locked;
  const lane = (kind: LaneKind) => (track: Track): [LaneKind, Track] => [kind, track];
  let top = 0;
  return [
    ...textTracks(sequence).reverse().map(lane('text')),
    ...[overlayTrack(sequence)].filter(isNeeded).map(lane('overlay')),
    lane('main')(mainTrack(sequence)),
    lane('voice')(voiceTrack(sequence)),
    lane('music')(musicTrack(sequence)),
    ...sequence.audioTracks.slice(LANES.sound).filter(isNeeded).map(lane('sound')),
  ].map(([kind, track]) => {
    const view = { track, kind, name: laneName(sequence, track), muted: isLaneMuted(sequence, track), top, ...LOOKS[kind] };
    top += view.height + GAP;
    return view;
  });
}

export const lanesHeight = (lanes: readonly LaneView[]): number => {
  const last = lanes.at(-1);
  return last ? last.top + last.height + GAP : 0;
};
