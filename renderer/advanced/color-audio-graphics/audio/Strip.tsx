import type { CSSProperties, ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../src/core/model/sequence';
import type { LiveValueProps } from '../../../ui';
import { Button, classes, SliderRow } from '../../../ui';
import { flipping, tellWhereToRecord } from '../../core/commands/onTrack';
import { adjustProject } from '../../core/store/edits';
import { LiveMeter } from './meters';

/** dB below full scale at the foot of the mixers' meters. */
const RANGE = 60;

/** Of a track behind its fader, or of the whole mix. */
export const StripMeter = ({ trackId }: { trackId?: string }) => <LiveMeter range={RANGE} trackId={trackId} />;

export const Pan = (props: LiveValueProps<number> & { disabled?: boolean }) => (
  <SliderRow label={t('Pan')} hideLabel center min={-100} max={100} reset={0} field={{ precision: 0, width: 40 }} {...props} />
);

type Switch = 'muted' | 'solo' | 'recordArm';

const SWITCHES: readonly { name: Switch; letter: string; tip: string }[] = [
  { name: 'muted', letter: 'M', tip: t('Mute') },
  { name: 'solo', letter: 'S', tip: t('Solo') },
  { name: 'recordArm', letter: 'R', tip: t('Enable Track for Recording') },
];

/** Without `canRecord` for muting and solo alone. */
export const TrackSwitches = ({ track, canRecord = false }: { track: Track; canRecord?: boolean }) => (
  <div className="mixer-switches">
    {SWITCHES.filter(({ name }) => canRecord || name !== 'recordArm').map(({ name, letter, tip }) => (
      <Button
        key={name} variant="ghost" size="sm" className={classes(name === 'recordArm' && 'is-record')} pressed={track[name] ?? false} aria-label={tip} tip={tip}
        onClick={() => {
          adjustProject(flipping(track.id, name));
          if (name === 'recordArm' && !track.recordArm) tellWhereToRecord();
        }}
      >
        {letter}
      </Button>
    ))}
  </div>
);

/** Levels in dB that the lines through all strips stand for. */
const SCALE = [0, -12, -24, -36, -48, -60];

/** The names of the rows that all strips share; a row without a name is left free. */
export const RowNames = ({ kind, rows }: { kind: StripProps['kind']; rows: readonly ('scale' | { row: string; name: string })[] }) => (
  <div className={`mixer-strip is-names is-${kind}`} aria-hidden>
    {rows.map((row) => (row === 'scale'
      ? <div key={row} className="mixer-scale">{SCALE.map((level) => <span key={level} style={{ '--level': level } as CSSProperties}>{String(level).replace('-', '−')}</span>)}</div>
      : <span key={row.row} className={`is-${row.row}`}>{row.name}</span>))}
  </div>
);

export interface StripProps {
  name: string;
  kind: 'track' | 'submix' | 'master' | 'clip';
  /** Beside the name. */
  head?: ReactNode;
  children: ReactNode;
}

/** What belongs to one sound, from top to bottom. */
export const Strip = ({ name, kind, head, children }: StripProps) => (
  <section className={`mixer-strip is-${kind}`} role="group" aria-label={name}>
    <header><b className="mv-cut" dir="auto">{name}</b>{head}</header>
    {children}
  </section>
);
