/*
 * Shows the sound controls for the selected clip, chosen by whether it has sound and by its role.
 * Values are read from the project on each render and nothing is kept here. Changes go through
 * editClip or liveEdit, whose callbacks get the clip and the whole project to change; they take
 * the sequence from that project, not from the one that was rendered.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { isDucked, setDuckedLevels } from '../../model/attributes/duckedLevels';
import { hasCleanup, setCleanup } from '../../model/simple/cleanup';
import type { SimpleRole } from '../../model/simple/clips';
import { isMain, roleOf } from '../../model/simple/clips';
import { isDucking, isLowered, playsOverVideo, setDucking } from '../../model/simple/ducking';
import { seqOf } from '../../model/simple/lanes';
import { stepToVideoEnd, trim } from '../../model/simple/length';
import { audioOf, detachAudio, getVolume, isMuted, setMuted, setVolume } from '../../model/simple/volume';
import { Button, Group, SliderRow, ToggleRow } from '../../ui';
import { RemoveSilencesButton } from '../tools/RemoveSilencesButton';
import { showsFile } from '../tools/toolClip';
import type { TabProps } from './clipEdits';
import { editClip, liveEdit } from './clipEdits';
import { FadeGroup } from './FadeGroup';
import { percent } from './values';

interface SoundProps extends TabProps {
  role: SimpleRole;
}

/**
 * Mute is offered for clips that aren't audio, and for an audio clip only while it is muted, so
 * that it can be made heard again. Detaching is left out for audio clips, which have no picture to
 * part from.
 */
function VolumeGroup({ project, clip, role }: SoundProps) {
  const sequence = seqOf(project);
  // The first sound stands for the clip on the slider; without one the slider shows 0.
  const [sound] = audioOf(sequence, clip);
  return (
    <Group title={t('Volume')}>
      <SliderRow
        label={t('Volume')} min={0} max={200} reset={100} format={percent} value={sound ? getVolume(sound) : 0}
        {...liveEdit<number>(clip, t('Volume'), (draft, value, all) => setVolume(seqOf(all), draft, value))}
      />
      {role === 'music' && (
        <ToggleRow
          label={t('Lower music while someone talks')} checked={isDucking(clip) || isDucked(clip)}
          onChange={(on) => editClip(clip, t('Lower music'), (draft, all) => {
            // The advanced editor lowers music in its own way.
            if (isDucked(draft)) setDuckedLevels(seqOf(all), draft, []);
            // Runs for on and off alike. The switch shows as on for either way of lowering, so
            // turning it off has to remove both, and turning it on must not leave both at work.
            setDucking(draft, on);
          })}
        />
      )}
      {/* Whoever talks in the video itself is no reason: without a word, the switch would seem broken, also beside a voice-over. */}
      {role === 'music' && isDucking(clip) && (!isLowered(clip) || playsOverVideo(sequence, clip)) && (
        <p className="mv-hint">{t('Music goes down for voice-overs and detached audio on the Voice lane, not for the sound of the video clips.')}</p>
      )}
      {/* A sound may have been muted with its picture, before it was detached. */}
      {(clip.kind !== 'audio' || isMuted(sequence, clip)) && (
        <ToggleRow
          label={t('Mute this clip')} checked={isMuted(sequence, clip)}
          onChange={(muted) => editClip(clip, t('Mute'), (draft, all) => setMuted(seqOf(all), draft, muted))}
        />
      )}
      {clip.kind !== 'audio' && (
        <Button
          variant="ghost" icon="split-clip"
          onClick={() => editClip(clip, t('Detach audio'), (draft, all) => detachAudio(seqOf(all), draft))}
        >
          {t('Detach audio')}
        </Button>
      )}
    </Group>
  );
}

/**
 * Silences can be removed only from a clip on the main lane that shows a file.
 */
function VoiceGroup({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  return (
    <Group title={t('Voice')}>
      <ToggleRow
        label={t('Clean up the voice')} checked={hasCleanup(sequence, clip)}
        onChange={(on) => editClip(clip, t('Clean up the voice'), (draft, all) => setCleanup(seqOf(all), draft, on))}
      />
      <p className="mv-hint">{t('Takes out rumble, hum and noise and brings the voice forward.')}</p>
      {isMain(sequence, clip) && showsFile(project, clip) && <RemoveSilencesButton clip={clip} />}
    </Group>
  );
}

/**
 * Music and plain sounds get no voice group unless the clean-up is already on, as it could not be
 * turned off otherwise. Only music has the length group. Its button is disabled when the step to
 * the video's end is 0, and a click works the step out again from the project being changed.
 */
export function AudioTab({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  // Comes before the role is asked for, so the groups below can count on at least one sound.
  if (audioOf(sequence, clip).length === 0) {
    return <p className="mv-hint inspector-hint">{t('This clip has no sound.')}</p>;
  }
  const role = roleOf(project, sequence, clip);
  return (
    <>
      <VolumeGroup project={project} clip={clip} role={role} />
      {((role !== 'music' && role !== 'sound') || hasCleanup(sequence, clip)) && <VoiceGroup project={project} clip={clip} />}
      <FadeGroup clip={clip} longest={5} />
      {role === 'music' && (
        <Group title={t('Length')}>
          <p className="mv-hint">
            {t('Music stops where you trim it. Drag its end in the timeline to the end of the video, or add a fade out.')}
          </p>
          <Button
            variant="ghost" icon="skip-end" disabled={stepToVideoEnd(project, clip) === 0}
            onClick={() => editClip(clip, t('Fit music to the video'), (song, all) => trim(all, song.id, 'end', stepToVideoEnd(all, song)))}
          >
            {t('End with the video')}
          </Button>
        </Group>
      )}
    </>
  );
}
