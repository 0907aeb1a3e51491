/*
 * Checks the way from stored parameter values to shader text and uniforms. Values of the wrong
 * kind must still give usable uniforms, references in GLSL must become uniform names, and the
 * built text must stay the same when only values change, because it identifies the compiled
 * program.
 */
import { expect, test } from 'vitest';
import { hexToRgb } from '../../../src/core/color/hexColor';
import { wheelParam } from '../../../src/core/color/wheelParam';
import type { ParamDef } from '../../../src/core/model/params';
import { boolParam, colorParam, enumParam, numberParam, pointParam } from '../../../src/core/model/params';
import { buildEffectShader, buildTransitionShader } from './build';
import { paramUniform, substituteParams } from './params';
import { shaderPrelude } from './prelude';

/**
 * The default is b, at place 1, so a fallback to place 0 can be told apart from a fallback to the
 * default.
 */
const MODES = enumParam('mode', 'Mode', 'b', ['a', 'b', 'c'].map((value) => ({ value, label: value })));

// Three digits are doubled, a fourth pair for alpha is dropped, and a word that is no hex colour
// gives black.
test.each([
  ['#abc', [0xaa, 0xbb, 0xcc]],
  ['#ffd9a0', [0xff, 0xd9, 0xa0]],
  ['#ffffffcc', [255, 255, 255]],
  ['red', [0, 0, 0]],
  ['', [0, 0, 0]],
])('colour %s', (text, bytes) => {
  expect(hexToRgb(text).map((value) => value * 255)).toEqual(bytes);
});

test.each<[ParamDef, Parameters<typeof paramUniform>[1], unknown]>([
  [numberParam('x', 'X', 3, 0, 9), undefined, 3],
  [numberParam('x', 'X', 3, 0, 9), 'word', 3],
  [numberParam('x', 'X', 3, 0, 9), { animated: true, value: 1, keyframes: [
    { time: 0, value: 0, interpolation: 'linear' }, { time: 10, value: 8, interpolation: 'linear' },
  ] }, 4],
  [boolParam('x', 'X'), true, 1],
  [MODES, 'c', 2],
  [MODES, 'gone', 0],
  [MODES, 2, 2],
  [MODES, 3, 0],
  [MODES, -1, 0],
  [pointParam('x', 'X', [0, 0]), 4, [0.5, 0.5]],
  [pointParam('x', 'X', [0, 0]), [0.1, 0.2, 9], [0.1, 0.2]],
  [colorParam('x', 'X'), 5, [1, 1, 1]],
  [wheelParam('x', 'X'), [0.1, 0.2], [0.1, 0.2, 0]],
  [{ id: 'x', name: 'X', type: 'file', default: '' }, 'a.cube', undefined],
  [numberParam('x', 'X', 3, 0, 9, { cpuOnly: true }), 4, undefined],
])('the uniform of %o from %o', (param, stored, value) => {
  // Everything is evaluated at time 5, halfway between the keyframes 0 and 8, hence 4. An
  // undefined value here means that the parameter gets no uniform at all.
  expect(paramUniform(param, stored, 5, 'u_fx')?.value).toEqual(value);
});

test('references are replaced by whole ids only', () => {
  // tint is also the beginning of tintBalance, which a plain text replacement would damage.
  const params = [
    numberParam('tint', 'T', 0, 0, 1), numberParam('tintBalance', 'B', 0, 0, 1), pointParam('center', 'C', [0, 0]),
    numberParam('duration', 'D', 0, 0, 1, { cpuOnly: true })];
  // A cpuOnly parameter has no uniform, so its reference becomes the constant 0.0; an unknown
  // reference stays as written.
  expect(substituteParams('@tintBalance + @tint * @center.x * @duration + @other', params, 'u_tr'))
    .toBe('u_tr_tintBalance + u_tr_tint * u_tr_center.x * 0.0 + @other');
});

test('a text depends on the definition and the colour space, never on values', () => {
  const definition = { params: [numberParam('x', 'X', 1, 0, 9)], glsl: 'return c * @x;' };
  // Texts are cached by the definition object, so both values go through the same one.
  const at = (x: number, space?: string) => buildEffectShader(definition, { params: { x } }, 0, space);
  expect(at(2)?.fragment).toBe(at(3)?.fragment);
  expect(at(2)?.fragment).not.toBe(at(2, 'rec2020')?.fragment);
  expect(at(2)?.uniforms).toMatchObject([{ name: 'u_fx_x', type: 'float', value: 2 }]);
  expect(shaderPrelude('rec2020')).toContain('LUMA_COEFF = vec3(0.2627, 0.678, 0.0593)');
  expect(shaderPrelude('p3')).toBe(shaderPrelude());
  expect(buildEffectShader({ params: [] }, undefined, 0)).toBeUndefined();
});

test("a placed transition's own border wins over its parameters", () => {
  const definition = {
    params: [numberParam('borderWidth', 'W', 0, 0, 100), colorParam('borderColor', 'C')], glsl: 'return a;',
  };
  const values = (transition?: Parameters<typeof buildTransitionShader>[1]) => Object.fromEntries(
    buildTransitionShader(definition, transition, 0.25, 0)?.uniforms.map(({ name, value }) => [name, value]) ?? []);
  // Without a placed transition the parameters' defaults apply: width 0 and white.
  expect(values()).toEqual({ u_progress: 0.25, u_tr_borderWidth: 0, u_tr_borderColor: [1, 1, 1] });
  // The placed width of 12 beats the parameter's 3. As no border colour was placed with it, the
  // colour is black, not the parameter's white.
  expect(values({ borderWidth: 12, params: { borderWidth: 3 } }))
    .toEqual({ u_progress: 0.25, u_tr_borderWidth: 12, u_tr_borderColor: [0, 0, 0] });
});
