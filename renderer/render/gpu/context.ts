import { markMessage, translateValue } from '../../../packages/app-core/i18n/translator';

export type Surface = HTMLCanvasElement | OffscreenCanvas;

const NO_CONTEXT = markMessage('WebGL2 is not available. Choose Software Only in Edit › Preferences › Graphics, '
  + 'or in File › Project Settings › General for this project.');

/** The drawing context of a canvas. Its picture stays readable after it was shown. */
export function createContext(canvas: Surface): WebGL2RenderingContext {
  const gl = canvas.getContext('webgl2', {
    alpha: true,
    antialias: false,
    depth: false,
    premultipliedAlpha: false,
    preserveDrawingBuffer: true,
    powerPreference: 'high-performance',
  }) as WebGL2RenderingContext | null;
  if (!gl) throw new Error(translateValue(NO_CONTEXT));
  return gl;
}

/** True where the processor draws for want of a graphics card: virtual machines, old computers. */
export function isSoftwareContext(gl: WebGL2RenderingContext): boolean {
  const info = gl.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(gl.getParameter(info ? info.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
  return /swiftshader|llvmpipe|softpipe|software|basic render/i.test(renderer);
}
