import { useMemo } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { hasWebGl2 } from '../../../render/gpu/gpuName';
import { Button, ProductMark } from '../../../ui';
import { EditorDialog } from '../../controls';
import { keyName } from '../../core/keys/chords';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { useApp } from '../../core/store/useApp';
import './about.css';
import { componentVersions, systemReport } from './systemReport';

const AboutDialog: DialogView = ({ onClose }) => {
  const info = useApp((state) => state.info);
  return (
    <EditorDialog title={t('About Movri Video Editor')} cancelLabel={t('Close')} onClose={onClose}>
      <div className="about">
        <ProductMark />
        <span>{t('Version {value}', { value: info?.version ?? '—' })}</span>
      </div>
      <p className="mv-hint">{info && componentVersions(info).join(' · ')}</p>
      <p className="mv-hint">{info?.ffmpeg.version}</p>
      <p className="mv-hint">{info && `${info.platform} ${info.arch}`}</p>
    </EditorDialog>
  );
};

const SystemReportDialog: DialogView = ({ onClose }) => {
  const info = useApp((state) => state.info);
  const report = useMemo(() => (info ? systemReport(info, hasWebGl2()) : ''), [info]);
  const copy = () => void navigator.clipboard.writeText(report).catch(() => undefined);
  return (
    <EditorDialog
      title={t('System Compatibility Report')} width={620} cancelLabel={t('Close')} onClose={onClose}
      extraFooter={<Button variant="ghost" onClick={copy}>{t('Copy')}</Button>}
    >
      <pre className="system-report">{report}</pre>
    </EditorDialog>
  );
};

const help = () => [
  [t('Editing'), t('{insert} inserts · {overwrite} overwrites · Ctrl+K adds an edit · {lift} lifts · {extract} extracts · Shift+Delete ripple-deletes.', {
    insert: keyName(','), overwrite: keyName('.'), lift: keyName(';'), extract: keyName('\''),
  })],
  [t('Tools'), t('V select · A/Shift+A track select · B ripple · N roll · R rate stretch · C razor · Y slip · U slide · P pen · H hand · Z zoom · T type.')],
  [t('Playback'), t('Space plays · J/K/L shuttles · ←/→ steps · ↑/↓ jumps edits · I/O mark in and out.')],
  [t('Colour'), t('The Ruzudod Color panel grades the selected clip; Ruzudod Scopes measures the result from the rendered frame.')],
  [t('Export'), t('Ctrl+M opens Export Media. The queue encodes with ffmpeg and reports progress in the Progress panel.')],
];

const HelpDialog: DialogView = ({ onClose }) => (
  <EditorDialog title={t('Movri Video Editor Help')} width={520} cancelLabel={t('Close')} onClose={onClose}>
    <dl className="help">{help().map(([heading, line]) => <div key={heading}><dt>{heading}</dt><dd className="mv-hint">{line}</dd></div>)}</dl>
  </EditorDialog>
);

const NEWS = [
  t('Frame-accurate editing core: insert/overwrite, three- and four-point edits, ripple/roll/slip/slide trims, time remapping with Bézier ramps.'),
  t('GPU compositor with the full effect and transition catalogue, plus a software renderer for the Software Only path.'),
  t('Ruzudod Color with curves, wheels, HSL secondary and LUT/.look import and export; measured Ruzudod Scopes.'),
  t('Audio mixer with sends, submixes and automation; Duviviziv Uvavo with real repair DSP; ITU-R BS.1770 loudness metering.'),
  t('Export to H.264, HEVC, ProRes, DNxHR, MXF, image sequences and audio, with burn-in or sidecar captions.'),
];

const WhatsNewDialog: DialogView = ({ onClose }) => (
  <EditorDialog title={t('What\'s New')} width={520} cancelLabel={t('Close')} onClose={onClose}>
    <h3 className="mv-label">{t('This build')}</h3>
    <ul className="news">{NEWS.map((line) => <li key={line}>{line}</li>)}</ul>
  </EditorDialog>
);

export default {
  about: AboutDialog, 'system-report': SystemReportDialog, help: HelpDialog, 'whats-new': WhatsNewDialog,
} satisfies DialogViews;
