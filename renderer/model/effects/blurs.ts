/** The settings that blur the whole picture, in pixels, with their values where none is stored. */
export const BLURS: Readonly<Record<string, readonly [id: string, standard: number]>> = {
  'gaussian-blur': ['blurriness', 0], 'bokeh-blur': ['blurRadius', 10], 'vr-blur': ['blurriness', 0],
};
