import type { ScopeView } from './plot';
import { plotScopes } from './plot';

export interface ScopeJob {
  pixels: ImageData;
  view: ScopeView;
}

self.onmessage = ({ data: { pixels, view } }: MessageEvent<ScopeJob>) => {
  const plot = plotScopes(pixels, view);
  self.postMessage(plot, { transfer: [plot.picture.data.buffer] });
};
