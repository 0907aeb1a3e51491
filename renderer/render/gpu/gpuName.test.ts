/*
 * Checks how deviceName cuts a renderer's text down to the card's name, without needing a drawing
 * context.
 */
import { expect, test } from 'vitest';
import { deviceName } from './gpuName';

// "Apple M1)" has no comma before it, so the first part counts and its unopened bracket goes;
// "(KBL GT2)" is a pair and stays.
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
