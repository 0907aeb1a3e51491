import { useMemo, useState, useSyncExternalStore } from 'react';
import type { CSSProperties } from 'react';

type Panel = 'library' | 'inspector' | 'timeline';

interface Range {
  start: number;
  min: number;
  max: number;
}

/** The timeline with the four lanes that every film has. */
const LEAST_TIMELINE = 272;
/** Share of the window's height that the timeline takes at most by itself, for further lanes; more scroll. */
const MOST_TIMELINE = 0.4;
/** Everything above and below the timeline, with the smallest picture that is worth a look. */
const ROOM_FOR_PICTURE = 340;

/** Pixels. Narrow windows give the sides less, so that the picture shrinks last. */
const sizesIn = (width: number, height: number, timeline: number): Record<Panel, Range> => {
  const [library, inspector] = width <= 1120 ? [228, 240] : width <= 1240 ? [264, 264] : [304, 296];
  return {
    library: { start: library, min: 228, max: Math.min(480, width * 0.35) },
    inspector: { start: inspector, min: 240, max: Math.min(440, width * 0.32) },
    timeline: {
      start: Math.max(LEAST_TIMELINE, Math.min(timeline, height * MOST_TIMELINE)),
      min: 150, max: Math.max(LEAST_TIMELINE, height - ROOM_FOR_PICTURE),
    },
  };
};

function whenResized(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/**
 * The panels' sizes, for as long as the editor is shown, with what the gaps between them need to change them. `timeline`:
 * the height at which all lanes are in sight, which is taken until a person chooses another.
 */
export function usePanelSizes(timeline: number) {
  const width = useSyncExternalStore(whenResized, () => window.innerWidth);
  const height = useSyncExternalStore(whenResized, () => window.innerHeight);
  const [chosen, setChosen] = useState<Partial<Record<Panel, number>>>({});
  return useMemo(() => {
    const sizes = sizesIn(width, height, timeline);
    const gap = (panel: Panel) => {
      const { start, min, max } = sizes[panel];
      return {
        value: Math.min(chosen[panel] ?? start, max), min, max, reset: start,
        onResize: (value: number) => setChosen((now) => ({ ...now, [panel]: value === start ? undefined : value })),
      };
    };
    const gaps = { library: gap('library'), inspector: gap('inspector'), timeline: gap('timeline') };
    const style = Object.fromEntries(Object.entries(gaps).map(([panel, { value }]) => [`--${panel}`, `${Math.round(value)}px`]));
    return { style: style as CSSProperties, ...gaps };
  }, [width, height, timeline, chosen]);
}
