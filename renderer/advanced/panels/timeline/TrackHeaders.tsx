/*
 * Draws the column of track names with their switches, keyframe choice and height grip.
 * TrackHeaders picks the rows near what is in sight and gives each to a memoized header, one kind
 * for captions and one for video and audio. Controls change the project through touchProject or
 * adjustProject, finding their track by id, and the new state returns through the rows. What a
 * header shows and what looksSame compares must therefore stay in step.
 */
import { memo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../src/core/model/sequence';
import type { EditorIconName } from '../../../ui';
import { classes, EditorIcon, SelectField, useDrag, useStore, walkAlong } from '../../../ui';
import { flipping, onTrack, resizeTrack } from '../../core/commands/onTrack';
import { adjustProject, touchProject } from '../../core/store/edits';
import { openContextMenu, openDialog } from '../../core/store/windows';
import type { CaptionRow, Row, TrackRow } from './rows';
import { stage } from './stage';

/**
 * Its value must match the default in KeyframeChoice, which takes a track without a keyframeView
 * as 'none'.
 */
const NO_KEYFRAMES = { value: 'none', label: '—' };
const VOLUME = { value: 'volume', label: t('Volume: Level') };
const PICTURE_VIEWS = [NO_KEYFRAMES, { value: 'opacity', label: t('Opacity') }, VOLUME];
const SOUND_VIEWS = [
  NO_KEYFRAMES,
  VOLUME,
  { value: 'track:volume', label: t('Track: Volume') },
  { value: 'track:pan', label: t('Panner › Pan') },
  { value: 'track:balance', label: t('Panner › Balance') },
  { value: 'track:mute', label: t('Mute') },
];

/**
 * Each name is also a boolean field of Track, as TrackSwitch reads its state with track[name].
 */
type Switch = 'targeted' | 'locked' | 'syncLock' | 'hidden' | 'muted' | 'solo';

/** What is seen or heard of a film belongs to it, and is saved. */
const CHANGES_FILM: ReadonlySet<Switch> = new Set<Switch>(['hidden', 'muted', 'solo']);

/**
 * Muting goes through adjustProject, for example, while locking goes through touchProject. The
 * change itself is built the same way for both.
 */
function flip(id: string, name: Switch): void {
  const change = CHANGES_FILM.has(name) ? adjustProject : touchProject;
  change(flipping(id, name));
}

/**
 * The tip is the button's accessible name as well. A letter is drawn only where there is no icon.
 */
interface SwitchLook {
  tip: string;
  icon?: EditorIconName;
  letter?: string;
}

/** Of a track's switches, Tab reaches the first. */
const SwitchButton = ({ isOn, isTarget, isFirst, tip, icon, letter, onFlip }: SwitchLook & { isOn: boolean; isTarget?: boolean; isFirst?: boolean; onFlip(): void }) => (
  <button type="button" tabIndex={isFirst ? 0 : -1} className={classes('tracks-switch', isTarget && 'is-target')} aria-pressed={isOn} aria-label={tip} data-tip={tip} onClick={onFlip}>
    {icon ? <EditorIcon name={icon} size={12} /> : letter}
  </button>
);

/**
 * Only the 'targeted' switch gets the target look and the place in the Tab order.
 */
const TrackSwitch = ({ track, name, ...look }: SwitchLook & { track: Track; name: Switch }) => (
  <SwitchButton {...look} isOn={track[name]} isTarget={name === 'targeted'} isFirst={name === 'targeted'} onFlip={() => flip(track.id, name)} />
);

/**
 * The button shows the opposite of the stored field: a track that is not hidden is pressed and has
 * the open eye. Callers pass their own onFlip because caption tracks are changed in a different
 * list.
 */
const OutputSwitch = ({ hidden, ...rest }: Pick<Track, 'hidden'> & { isFirst?: boolean; onFlip(): void }) => (
  <SwitchButton {...rest} tip={t('Toggle Track Output')} icon={hidden ? 'eye-off' : 'eye'} isOn={!hidden} />
);

/** Heights from which on there is room for a second and a third line of controls. Pixels. */
const TWO_LINES = 44;
/**
 * The keyframe choice moves with the height: at 43 pixels it is absent, at 50 it ends the second
 * line, and from 66 on it has the third line to itself.
 */
const THREE_LINES = 66;

const KeyframeChoice = ({ track: { id, kind, keyframeView = 'none' } }: { track: Track }) => (
  <SelectField
    label={t('Show keyframes')} hideLabel size="sm" className="tracks-keyframes" options={kind === 'audio' ? SOUND_VIEWS : PICTURE_VIEWS} value={keyframeView}
    data-tip={t('Show Clip Keyframes')}
    onChange={({ target }) => touchProject(onTrack(id, (track) => { track.keyframeView = target.value; }))}
  />
);

/** The lower edge of a track, by which a hand makes it higher. Keys do so for all tracks. */
function HeightGrip({ track: { id, height } }: { track: Track }) {
  const startDrag = useDrag();
  // The drag keeps the function from the render in which it began, so the height here stays the
  // starting one and dy counts from there: from 60, moves of 5 and then 12 ask for 65 and then 72.
  // An end without a last move asks for the starting height again.
  const resize = (by: number) => touchProject(onTrack(id, (track) => resizeTrack(track, height + by)));
  return (
    <span
      className="tracks-grip" aria-hidden
      onPointerDown={(event) => startDrag(event, { onMove: ({ dy }) => resize(dy), onEnd: (last) => resize(last?.dy ?? 0) })}
    />
  );
}

/**
 * The track fields that a header draws or acts on. One that is shown but missing here would leave
 * the header stale after it changes.
 */
const SHOWN = ['id', 'name', 'targeted', 'locked', 'syncLock', 'hidden', 'muted', 'solo', 'keyframeView'] as const;

/** Most edits change nothing but a track's clips, and some those of all tracks. */
const looksSame = (before: TrackRow, now: TrackRow): boolean => before.top === now.top && before.height === now.height && before.kind === now.kind
  && SHOWN.every((field) => before.track[field] === now.track[field]);

/**
 * Since looksSame ignores clips, the track held here can be older than the one in the store.
 * Nothing in the header may rely on its clips.
 */
const TrackHeader = memo(({ track, kind, top, height }: TrackRow) => (
  <div
    className="tracks-header" style={{ top, height }} role="group" aria-label={track.name} onKeyDown={walkAlong}
    onContextMenu={(event) => openContextMenu(kind === 'video' ? 'timeline-track-header' : 'audio-track-header', event, { trackId: track.id })}
  >
    <div>
      <TrackSwitch track={track} name="targeted" tip={t('Target track')} letter={kind === 'video' ? 'V' : 'A'} />
      <b className="mv-cut" dir="auto" onDoubleClick={() => openDialog('rename-track', { trackId: track.id })}>{track.name}</b>
      <TrackSwitch track={track} name="locked" tip={t('Toggle Track Lock')} icon="lock" />
    </div>
    {height >= TWO_LINES && (
      <div>
        <TrackSwitch track={track} name="syncLock" tip={t('Toggle Sync Lock')} icon="sync-lock" />
        {kind === 'video' && <OutputSwitch hidden={track.hidden} onFlip={() => flip(track.id, 'hidden')} />}
        {/* Only the simple editor mutes videos with their track. */}
        {(kind === 'audio' || track.muted) && <TrackSwitch track={track} name="muted" tip={t('Mute Track')} letter="M" />}
        {kind === 'audio' && <TrackSwitch track={track} name="solo" tip={t('Solo Track')} letter="S" />}
        {height < THREE_LINES && <KeyframeChoice track={track} />}
      </div>
    )}
    {height >= THREE_LINES && <div><KeyframeChoice track={track} /></div>}
    <HeightGrip track={track} />
  </div>
), looksSame);

const CaptionHeader = memo(({ track: { id, name, hidden }, top, height }: CaptionRow) => (
  <div className="tracks-header is-caption" style={{ top, height }} role="group" aria-label={name}>
    <div>
      <b className="mv-cut" dir="auto">{name}</b>
      <OutputSwitch
        hidden={hidden} isFirst
        onFlip={() => adjustProject((_, sequence) => {
          // The track is looked up again at the moment of the click and its own state is flipped,
          // not the one last drawn. If it is gone, nothing changes.
          const track = sequence?.captionTracks.find((other) => other.id === id);
          if (track) track.hidden = !track.hidden;
        })}
      />
    </div>
  </div>
));

/** Pixels above and below what is in sight for which names are drawn too. */
const MARGIN = 200;

/** The tracks' names and switches: those in sight, renewed in steps. */
export function TrackHeaders({ rows }: { rows: readonly Row[] }) {
  // Rounding down to steps of 200 keeps the selected number equal during small scrolls. At a top
  // of 599 it gives 400, up to 199 pixels too little, which is why the filter adds the margin
  // twice below: with a height of 600 the rows in sight end at 1199 and those drawn reach to 1400.
  const top = useStore(stage, (state) => Math.floor(state.top / MARGIN) * MARGIN);
  const height = useStore(stage, (state) => state.height);
  return (
    <div className="tracks-headers">
      {rows.filter((row) => row.top < top + height + 2 * MARGIN && row.top + row.height > top - MARGIN).map((row) => (
        row.kind === 'caption'
          ? <CaptionHeader key={row.track.id} {...row} />
          : <TrackHeader key={row.track.id} {...row} />
      ))}
    </div>
  );
}
