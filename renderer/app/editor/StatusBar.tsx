import { t } from '../../../packages/app-core/i18n/translator';
import { seqOf } from '../../model/simple/lanes';
import { gpuName } from '../home/gpuName';
import { useApp } from '../shell/appInfo';
import { useStore } from '../store/useStore';

function ExportProgress() {
  const running = useStore((state) => state.exports.find((job) => job.state === 'running'));
  if (!running) return null;
  const { name, stage, frame, total } = running;
  const pct = Math.round((frame / Math.max(1, total)) * 100);
  return (
    <span role="status">
      {stage ? t('Exporting {name}: {stage}, {pct}%', { name, stage, pct }) : t('Exporting {name}, {pct}%', { name, pct })}
    </span>
  );
}

export function StatusBar() {
  const settings = useStore((state) => state.project && seqOf(state.project).settings);
  const savedAt = useStore((state) => state.savedAt);
  const { info, settings: { hardwareOff } } = useApp();
  const gpu = hardwareOff ? '' : gpuName();
  if (!settings) return null;
  const { frameWidth, frameHeight, timebase } = settings;
  return (
    <footer className="editor-status">
      <span>
        {t('{w} × {h}, {fps} fps', { w: String(frameWidth), h: String(frameHeight), fps: Math.round((timebase.num / timebase.den) * 100) / 100 })}
      </span>
      <span className="mv-cut">{gpu ? t('Preview uses the graphics card ({gpu})', { gpu }) : t('Preview uses the processor')}</span>
      <span>
        {savedAt === null
          ? t('Not saved yet')
          : t('Saved automatically at {time}', { time: new Date(savedAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }) })}
      </span>
      <ExportProgress />
      <span className="editor-version">{t('Version {v}', { v: info.version })}</span>
    </footer>
  );
}
