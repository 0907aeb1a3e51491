import type { MonitorSettings } from '../../core/state/monitors';

interface Size {
  width: number;
  height: number;
}

/** The picture in its area: as large as fits, or a part of the area's width. Above 1 it grows beyond the area. */
export function pictureSize(area: Size, shape: number, zoom: MonitorSettings['zoom']): Size {
  const fitting = Math.min(area.width, area.height * shape);
  const width = Math.floor(zoom === 'fit' ? fitting : zoom > 1 ? fitting * zoom : Math.min(fitting, area.width * zoom));
  return { width, height: Math.round(width / shape) };
}
