/*
 * Asks for the tracks, the timecode and the reel names of an EDL, then writes the list and tells
 * what it leaves out. The form starts from the active sequence, and its confirmed choices go
 * through workOn to the export, which asks for a path before it writes. The count of what is
 * missing is made separately from the written text, out of the same project, sequence and choices.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../src/core/model/sequence';
import { Button } from '../../../ui';
import { formDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import { host } from '../../core/host/hostAdapter';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { canDropFrames, dropsFrames } from '../shared/dropFrame';
import { askForExport } from '../shared/files';
import { fitTransitions } from '../shared/fitTransitions';
import { leftBehind } from '../shared/leftBehind';
import { switchedClips, withoutDisabled } from '../shared/switchedClips';
import type { EdlOptions } from '../timelines/writeEdl';
import { writeEdl } from '../timelines/writeEdl';
import { hasFile } from '../timelines/writeFcpxml';

type EdlChoices = Required<Pick<EdlOptions, 'videoTrackIndex' | 'audioTracks' | 'dropFrame' | 'reelNameFrom'>>;

/**
 * Without a path nothing is written and no notice appears. The notice comes after the awaited
 * write, so a failed write never reports success.
 */
async function exportEdl(options: EdlChoices): Promise<void> {
  const wanted = await askForExport(t('Export EDL'), { name: 'EDL', extensions: ['edl'] });
  if (!wanted) return;
  const { project, sequence, path } = wanted;
  await host.media.writeFile(path, writeEdl(project, sequence, options));
  // Only the chosen tracks count, as copies, so the sequence itself keeps its clips. An index
  // without a track adds nothing: slice gives an empty list and flatMap drops the empty array.
  const [videoTracks, audioTracks] = [
    sequence.videoTracks.slice(options.videoTrackIndex, options.videoTrackIndex + 1), options.audioTracks.flatMap((index) => sequence.audioTracks[index] ?? []),
  ].map((tracks) => tracks.map((track) => ({ ...track, clips: [...switchedClips(track)] }))) as [Track[], Track[]];
  // Transitions that end up as fades count as left out, just like the dropped ones. One fade, one
  // dropped and two on the chosen audio tracks make 4, as audio transitions are counted without
  // exception.
  const unlisted = videoTracks.map((track) => fitTransitions(project, sequence, withoutDisabled(track))).flatMap(({ fades, dropped }) => [...fades, ...dropped]);
  const transitions = unlisted.length + audioTracks.reduce((sum, track) => sum + track.transitions.length, 0);
  toast('success', t('EDL exported.'), leftBehind({ ...sequence, videoTracks, audioTracks }, { transitions, losesDisabled: true, isLost: (clip) => !hasFile(project, clip) }));
}

export default {
  'export-edl': formDialog<EdlChoices>({
    title: t('EDL Export Settings'),
    // Gives either the first choices or a sentence that says why there are none.
    values() {
      const settings = activeSequence()?.settings;
      if (!settings) return t('Open a sequence to export.');
      return { videoTrackIndex: 0, audioTracks: [0], dropFrame: dropsFrames(settings), reelNameFrom: 'tape-name' };
    },
    // Relies on an active sequence, the condition under which values gives choices. Pressing a
    // track button appends its index or removes it: from [0], pressing 2 gives [0, 2], pressing 0
    // gives [2], and pressing 0 again gives [2, 0].
    rows() {
      const { videoTracks, audioTracks, settings: { timebase } } = activeSequence()!;
      return [
        { control: 'choice', field: 'videoTrackIndex', label: t('Video track'), options: videoTracks.map(({ name }, value) => ({ value, label: name })) },
        {
          label: t('Audio tracks'),
          // In the order in which they were pressed, which is that of the list.
          draw: ({ audioTracks: chosen }, change) => audioTracks.map(({ id, name }, index) => (
            <Button
              key={id} size="sm" pressed={chosen.includes(index)}
              onClick={() => change({ audioTracks: chosen.includes(index) ? chosen.filter((other) => other !== index) : [...chosen, index] })}
            >
              {name}
            </Button>
          )),
        },
        {
          control: 'checkbox', field: 'dropFrame', label: t('Drop-frame timecode'),
          // False leaves the box usable; otherwise the sentence itself is the reason for disabling
          // it.
          disabled: () => !canDropFrames(timebase) && t('The frame rate of this sequence has no drop-frame timecode.'),
        },
        {
          control: 'choice', field: 'reelNameFrom', label: t('Reel name from'),
          options: [
            { value: 'tape-name', label: t('Tape name') }, { value: 'file-name', label: t('File name') }, { value: 'source-name', label: t('Source name') },
          ],
        },
      ];
    },
    confirm: (options) => void workOn('export-edl', () => exportEdl(options)),
  }),
} satisfies DialogViews;
