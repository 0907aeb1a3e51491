import { expect, test } from 'vitest';
import { editedLabel } from '../../bridge/dates';
import { deviceName } from './gpuName';

const now = new Date(2026, 2, 1, 0, 10);

test.each([
  [new Date(2026, 2, 1, 0, 5), /^Today, \d/],
  [new Date(2026, 1, 28, 23, 59), /^Yesterday, .*59/],
  [new Date(2026, 1, 27, 23, 59), /^(?!Yesterday).*2026/],
])('%s was last edited', (edited, label) => {
  expect(editedLabel(edited.getTime(), now)).toMatch(label);
});

test.each([
  ['ANGLE (NVIDIA, NVIDIA GeForce RTX 3060 (0x00002504) Direct3D11 vs_5_0 ps_5_0, D3D11)', 'NVIDIA GeForce RTX 3060'],
  ['ANGLE (Intel, Intel(R) UHD Graphics 620 (0x00003EA0) Direct3D11 vs_5_0 ps_5_0, D3D11)', 'Intel(R) UHD Graphics 620'],
  ['ANGLE (Google, Vulkan 1.3.0 (SwiftShader Device (Subzero) (0x0000C0DE)), SwiftShader driver)', ''],
  ['ANGLE (Intel, Mesa Intel(R) UHD Graphics 620 (KBL GT2), OpenGL 4.6)', 'Mesa Intel(R) UHD Graphics 620 (KBL GT2)'],
  ['ANGLE (Apple M1)', 'Apple M1'],
  ['', ''],
])('%s', (renderer, name) => {
  expect(deviceName(renderer)).toBe(name);
});
