const SOFTWARE = /swiftshader|llvmpipe|software|basic render/i;
/** A bracket at the end that nothing opened. */
const LOOSE_BRACKET = /^((?:[^()]|\([^()]*\))*)\)$/;

/** The device's name in a renderer's text, such as "ANGLE (NVIDIA, NVIDIA GeForce RTX 3060 (0x00002504) Direct3D11 …)". */
export function deviceName(renderer: string): string {
  if (SOFTWARE.test(renderer)) return '';
  const parts = renderer.replace(/^ANGLE \(/, '').split(', ');
  return (parts[1] ?? parts[0] ?? renderer).replace(/ \(0x[0-9a-f]+\).*$/i, '').replace(/ Direct3D.*$/, '').replace(LOOSE_BRACKET, '$1').trim();
}

/** The graphics card that the window draws with, or an empty text when a program stands in for one. */
export function probeGpuName(): string {
  try {
    const gl = new OffscreenCanvas(1, 1).getContext('webgl2');
    const facts = gl?.getExtension('WEBGL_debug_renderer_info');
    const renderer = facts ? String(gl?.getParameter(facts.UNMASKED_RENDERER_WEBGL) ?? '') : '';
    gl?.getExtension('WEBGL_lose_context')?.loseContext();
    return deviceName(renderer);
  } catch {
    return '';
  }
}

let known: string | undefined;

/** The same, asked once. */
export const gpuName = (): string => known ??= probeGpuName();
