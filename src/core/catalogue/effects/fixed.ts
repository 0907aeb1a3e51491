import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, enumParam, numberParam, percentParam } from '../../model/params';
import { BLEND_MODE_LABELS, BLEND_MODES } from '../blendModes';
import { dbParam } from '../define';

/** What every clip has without being given it. */
export const FIXED_EFFECTS: readonly EffectDef[] = [
  {
    id: 'opacity',
    name: t('Opacity'),
    category: markMessage('Fixed'),
    kind: 'video',
    intrinsic: true,
    params: [
      percentParam('opacity', t('Opacity'), 100),
      enumParam('blendMode', t('Blend Mode'), 'normal',
        BLEND_MODES.map((mode) => ({ value: mode, label: BLEND_MODE_LABELS[mode] })), { keyframable: false }),
    ],
    glsl: 'return vec4(c.rgb, c.a * @opacity / 100.0);',
  },
  {
    // Draws nothing: its keyframes decide which source frame is shown.
    id: 'time-remapping',
    name: t('Time Remapping'),
    category: markMessage('Fixed'),
    kind: 'video',
    intrinsic: true,
    temporal: true,
    params: [percentParam('speed', t('Speed'), 100, 0, 1000)],
  },
  {
    id: 'volume',
    name: t('Volume'),
    category: markMessage('Audio Fixed'),
    kind: 'audio',
    dsp: 'gain',
    params: [boolParam('bypass', t('Bypass')), dbParam('level', t('Level'), 0, -288, 15)],
  },
  {
    id: 'channel-volume',
    name: t('Channel Volume'),
    category: markMessage('Audio Fixed'),
    kind: 'audio',
    dsp: 'channel-gain',
    params: [
      boolParam('bypass', t('Bypass')),
      dbParam('left', t('Left'), 0, -96, 15),
      dbParam('right', t('Right'), 0, -96, 15),
    ],
  },
  {
    id: 'panner',
    name: t('Panner'),
    category: markMessage('Audio Fixed'),
    kind: 'audio',
    dsp: 'pan',
    params: [numberParam('balance', t('Balance'), 0, -100, 100)],
  },
];
