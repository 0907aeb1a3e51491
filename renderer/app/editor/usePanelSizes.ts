import { useMemo, useState } from 'react';
import type { CSSProperties } from 'react';

/** Pixels. Narrow windows take less, by the stylesheet. */
const SIZES = {
  library: { start: 304, min: 228, max: 480 },
  inspector: { start: 296, min: 240, max: 440 },
  timeline: { start: 272, min: 150, max: 560 },
} as const;

type Panel = keyof typeof SIZES;

/** The panels' sizes, for as long as the editor is shown, with what the gaps between them need to change them. */
export function usePanelSizes() {
  const [changed, setChanged] = useState<Partial<Record<Panel, number>>>({});
  return useMemo(() => {
    const gap = (panel: Panel) => {
      const { start, min, max } = SIZES[panel];
      return {
        value: changed[panel] ?? start, min, max, reset: start,
        onResize: (value: number) => setChanged((now) => ({ ...now, [panel]: Math.round(value) })),
      };
    };
    const style = Object.fromEntries(Object.entries(changed).map(([panel, size]) => [`--${panel}`, `${size}px`])) as CSSProperties;
    return { style, library: gap('library'), inspector: gap('inspector'), timeline: gap('timeline') };
  }, [changed]);
}
