import { t } from '../../../../packages/app-core/i18n/translator';
import type { SequenceDisplay, Track } from '../../../../src/core/model/sequence';
import { trackById } from '../../../model/timeline/lookup';
import { onTrack, tellWhereToRecord } from '../../core/commands/onTrack';
import { hasRange } from '../../core/commands/rules';
import type { ActionSubject, ContextAction, ContextActions } from '../../core/registry/actions';
import type { AppState } from '../../core/store/appState';
import { activeOf, mutate, touchProject } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';

const trackIn = ({ project }: AppState, subject: ActionSubject): Track | undefined => {
  const sequence = activeOf(project);
  return sequence ? trackById(sequence, subject.id('trackId') ?? '') : undefined;
};

/** One step on the clicked track. */
const change = (label: string, subject: ActionSubject, edit: (track: Track) => void) => mutate(label, onTrack(subject.id('trackId'), edit));

type Switch = 'locked' | 'syncLock' | 'targeted' | 'hidden' | 'muted' | 'solo' | 'recordArm';

const trackSwitch = (name: Switch): ContextAction => ({
  run: (subject) => change(t('Track Setting'), subject, (track) => { track[name] = !track[name]; }),
  isChecked: (state, subject) => trackIn(state, subject)?.[name] ?? false,
});

const arming = trackSwitch('recordArm');

type DisplayFlag = { [Name in keyof SequenceDisplay]: SequenceDisplay[Name] extends boolean ? Name : never }[keyof SequenceDisplay];

const changeDisplay = (edit: (display: SequenceDisplay) => void) => mutate(t('Timeline Display Settings'), (_, sequence) => {
  if (!sequence) return false;
  edit(sequence.display);
  return true;
});

const displayFlag = (name: DisplayFlag): ContextAction => ({
  run: () => changeDisplay((display) => { display[name] = !display[name]; }),
  isChecked: ({ project }) => activeOf(project)?.display[name] ?? false,
});

export default {
  'track-rename': { dialog: 'rename-track', run: (subject) => openDialog('rename-track', { trackId: subject.id('trackId') }) },
  'track-lock': trackSwitch('locked'),
  'track-sync-lock': trackSwitch('syncLock'),
  'track-target': trackSwitch('targeted'),
  'track-hide': trackSwitch('hidden'),
  'track-mute': trackSwitch('muted'),
  'track-solo': trackSwitch('solo'),
  'track-arm': {
    ...arming,
    run(subject) {
      arming.run(subject);
      if (arming.isChecked?.(getState(), subject)) tellWhereToRecord();
    },
  },
  'track-automation': {
    run: (subject) => change(t('Automation Mode'), subject, (track) => { track.automationMode = (subject.choice ?? 'read') as Track['automationMode']; }),
    isChecked(state, subject) {
      const track = trackIn(state, subject);
      return track !== undefined && (track.automationMode ?? 'off') === subject.choice;
    },
  },
  'track-keyframes': {
    run: (subject) => touchProject(onTrack(subject.id('trackId'), (track) => { track.keyframeView = subject.choice ?? 'none'; })),
    isChecked(state, subject) {
      const track = trackIn(state, subject);
      return track !== undefined && (track.keyframeView ?? 'none') === (subject.choice ?? 'none');
    },
  },
  'display.videoThumbnails': {
    run: ({ choice = 'head' }) => changeDisplay((display) => { display.videoThumbnails = choice; }),
    isChecked: ({ project }, { choice }) => activeOf(project)?.display.videoThumbnails === choice,
  },
  'display.audioWaveform': displayFlag('audioWaveform'),
  'display.videoNames': displayFlag('videoNames'),
  'display.audioNames': displayFlag('audioNames'),
  'display.videoKeyframes': displayFlag('videoKeyframes'),
  'display.audioKeyframes': displayFlag('audioKeyframes'),
  'display.throughEditsAsDotted': displayFlag('throughEditsAsDotted'),
  'work-area-to-in-out': {
    run: () => mutate(t('Set Work Area'), (_, sequence) => {
      if (sequence?.inPoint == null || sequence.outPoint == null) return false;
      sequence.workAreaStart = sequence.inPoint;
      sequence.workAreaEnd = sequence.outPoint;
      return true;
    }),
    isEnabled: hasRange,
  },
} satisfies ContextActions;
