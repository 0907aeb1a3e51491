/*
 * Draws the editor's footer: the frame's size and rate, what draws the preview, how the film is
 * saved, the version and the export status. Facts about the film come from the store, the hardware
 * switch and the version from the app's context.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { timeLabel } from '../../bridge/dates';
import { seqOf } from '../../model/simple/lanes';
import { gpuName } from '../../render/gpu/gpuName';
import { useApp } from '../shell/appInfo';
import { useStore } from '../store/useStore';
import { ExportStatus } from './ExportStatus';

/** Nothing about a file that was only opened. */
function savedWords(savedAt: number | null, hasFile: boolean): string {
  if (savedAt === null) return hasFile ? '' : t('Not saved yet');
  const time = timeLabel(savedAt);
  return hasFile ? t('Saved automatically at {time}', { time }) : t('Recovery copy from {time}', { time });
}

export function StatusBar() {
  const settings = useStore((state) => state.project && seqOf(state.project).settings);
  const savedAt = useStore((state) => state.savedAt);
  const hasFile = useStore((state) => state.path !== null);
  const { info, settings: { hardwareOff } } = useApp();
  const gpu = hardwareOff ? '' : gpuName();
  // The store's selector gives no settings while no project is open. The hooks stand above this
  // return because React needs them called in the same order on each draw.
  if (!settings) return null;
  // The rate is a fraction and is shown with at most two decimals: 30000/1001 becomes 29.97, and
  // 25/1 stays 25.
  const { frameWidth, frameHeight, timebase } = settings;
  return (
    <footer className="editor-status">
      <span>
        {t('{w} × {h}, {fps} fps', { w: String(frameWidth), h: String(frameHeight), fps: Math.round((timebase.num / timebase.den) * 100) / 100 })}
      </span>
      <span className="mv-cut">{gpu ? t('Preview uses the graphics card ({gpu})', { gpu }) : t('Preview uses the processor')}</span>
      <span>{savedWords(savedAt, hasFile)}</span>
      <span className="editor-version">{t('Version {v}', { v: info.version })}</span>
      <ExportStatus />
    </footer>
  );
}
