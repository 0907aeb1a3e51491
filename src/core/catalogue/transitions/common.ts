import { t } from '../../../../packages/app-core/i18n/translator';
import type { ParamDef } from '../../model/params';
import { boolParam, colorParam, enumParam, numberParam, percentParam, pointParam } from '../../model/params';
import type { TransitionDef } from '../../model/transitions';
import { grainAt } from '../shaderText';

const still = { keyframable: false };
const stillOutsideShader = { keyframable: false, cpuOnly: true };

export const ALIGNMENTS = [
  { value: 'center-at-cut', label: t('Center at Cut') }, { value: 'start-at-cut', label: t('Start at Cut') },
  { value: 'end-at-cut', label: t('End at Cut') }, { value: 'custom', label: t('Custom Start') },
] as const;

export const ANTI_ALIAS_QUALITIES = [
  { value: 'off', label: t('Off') }, { value: 'low', label: t('Low') },
  { value: 'medium', label: t('Medium') }, { value: 'high', label: t('High') },
] as const;

/** Every transition's, of pictures and of sounds. */
export const TRANSITION_COMMON_PARAMS: readonly ParamDef[] = [
  numberParam('duration', t('Duration'), 25, 1, 3600, stillOutsideShader),
  enumParam('alignment', t('Alignment'), 'center-at-cut', ALIGNMENTS, stillOutsideShader),
  percentParam('start', t('Start'), 0, 0, 100, stillOutsideShader),
  percentParam('end', t('End'), 100, 0, 100, stillOutsideShader),
  boolParam('showActualSources', t('Show Actual Sources'), false, stillOutsideShader),
  boolParam('reverse', t('Reverse'), false, still),
];

export const TRANSITION_BORDER_PARAMS: readonly ParamDef[] = [
  numberParam('borderWidth', t('Border Width'), 0, 0, 100),
  colorParam('borderColor', t('Border Color'), '#000000'),
];

export const TRANSITION_ANTIALIAS_PARAMS: readonly ParamDef[] = [
  enumParam('antiAliasQuality', t('Anti-aliasing Quality'), 'off', ANTI_ALIAS_QUALITIES),
];

type Entry = Omit<TransitionDef, 'kind' | 'supportsReverse' | 'params'> & { params?: readonly ParamDef[] };

/**
 * A transition between pictures. Its body sees the outgoing colour `a` and the incoming `b` at `uv`, and the progress
 * `p` from 0 to 1.
 */
export const defineVideoTransition = (entry: Entry): TransitionDef => ({
  kind: 'video',
  supportsReverse: true,
  ...entry,
  params: [
    ...TRANSITION_COMMON_PARAMS,
    ...(entry.supportsBorder === false ? [] : TRANSITION_BORDER_PARAMS),
    ...(entry.supportsAntiAlias === false ? [] : TRANSITION_ANTIALIAS_PARAMS),
    ...entry.params ?? [],
  ],
});

const SHARED: ReadonlySet<string> = new Set(
  [...TRANSITION_COMMON_PARAMS, ...TRANSITION_BORDER_PARAMS, ...TRANSITION_ANTIALIAS_PARAMS].map(({ id }) => id),
);

/** What one transition has and others don't, as far as its picture follows it. */
export const ownTransitionParams = ({ params, glsl = '' }: Pick<TransitionDef, 'params' | 'glsl'>): ParamDef[] =>
  params.filter(({ id }) => !SHARED.has(id) && new RegExp(`@${id}\\b`).test(glsl));

export const centerParam = (): ParamDef => pointParam('center', t('Center'), [0.5, 0.5]);

/** Shows the incoming picture where the signed distance `d` is below 0 and the outgoing one above, with the border. */
export const EDGE = 'return edgeMix(b, a, d, PIXELS(@borderWidth), @borderColor, @antiAliasQuality);';

/**
 * `smear`: where between two of its steps a blur reads the picture, 0 to 1, at each pixel elsewhere. At even steps it would
 * show the picture several times, side by side.
 */
export const SMEAR = `${grainAt('uv * RES', 'TIME')}
      vec2 smear = grain.xy;`;

/** `q`, from the centre to this pixel in picture heights. */
export const FROM_CENTER = 'vec2 q = (uv - @center) * vec2(ASPECT, 1.0);';
