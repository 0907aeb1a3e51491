import { Waveform } from '../../../media/strips/Waveform';
import { useApp } from '../../core/store/useApp';
import { transportTarget } from '../../media/transport';
import { MiniScrubber } from './MiniScrubber';

/** What is heard of an item that has no picture, in place of one. A press moves the playhead there. */
export function SoundPicture({ width }: { width: number }) {
  const film = useApp((state) => transportTarget('source', state)?.film);
  const { videoTracks: [pictures], audioTracks: [sounds], settings } = film?.sequence ?? { videoTracks: [], audioTracks: [] };
  const clip = sounds?.clips[0];
  const item = film?.project.items[clip?.itemId ?? ''];
  if (!settings || !clip || !item?.media || pictures?.clips.length) return null;
  const { num, den } = settings.timebase;
  return (
    <div className="monitor-sound">
      <Waveform item={item} clip={clip} width={width} fps={num / den} from={0} to={width} />
      <MiniScrubber target="source" />
    </div>
  );
}
