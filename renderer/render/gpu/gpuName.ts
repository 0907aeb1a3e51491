const SOFTWARE = /swiftshader|llvmpipe|software|basic render/i;
/** A bracket at the end that nothing opened. */
const LOOSE_BRACKET = /^((?:[^()]|\([^()]*\))*)\)$/;

/** The device's name in a renderer's text, such as "ANGLE (NVIDIA, NVIDIA GeForce RTX 3060 (0x00002504) Direct3D11 …)". */
export function deviceName(renderer: string): string {
  if (SOFTWARE.test(renderer)) return '';
  const parts = renderer.replace(/^ANGLE \(/, '').split(', ');
  return (parts[1] ?? parts[0] ?? renderer).replace(/ \(0x[0-9a-f]+\).*$/i, '').replace(/ Direct3D.*$/, '').replace(LOOSE_BRACKET, '$1').trim();
}

/** Asks a drawing context and lets go of it at once: the browser takes the seventeenth from a monitor. */
function askGpu<Answer>(question: (gl: WebGL2RenderingContext) => Answer): Answer | undefined {
  try {
    const gl = new OffscreenCanvas(1, 1).getContext('webgl2');
    if (!gl) return undefined;
    const answer = question(gl);
    gl.getExtension('WEBGL_lose_context')?.loseContext();
    return answer;
  } catch {
    return undefined;
  }
}

export const hasWebGl2 = (): boolean => askGpu(() => true) ?? false;

/** The graphics card that the window draws with, or an empty text when a program stands in for one. */
export const probeGpuName = (): string => askGpu((gl) => {
  const facts = gl.getExtension('WEBGL_debug_renderer_info');
  return facts ? deviceName(String(gl.getParameter(facts.UNMASKED_RENDERER_WEBGL) ?? '')) : '';
}) ?? '';

let known: string | undefined;

/** The graphics card that the window draws with, asked once; an empty text when a program stands in for one. */
export const gpuName = (): string => known ??= probeGpuName();
