/*
 * Shows the export dialog for the active sequence and sends what was chosen to the render queue.
 * One settings object holds all choices; the rows of the tabs and the summary are worked out from
 * it anew on every render, and their changes flow back into it. Export closes the dialog once the
 * job was accepted, while Queue leaves it open for another one. In and out marks that an export
 * used are cleared on closing.
 */
import { useEffect, useRef, useState } from 'react';
import { markMessage, t, translateValue } from '../../../../packages/app-core/i18n/translator';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { Sequence } from '../../../../src/core/model/sequence';
import { Button, SegmentedControl } from '../../../ui';
import { EditorDialog, Form } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { currentProject, touchProject } from '../../core/store/edits';
import { useSequence } from '../../core/store/useApp';
import { captionFormat } from '../../interchange/captions/captionFormats';
import { exportedCaptions } from '../../media/export/captionFile';
import { expectExport } from '../../media/export/queueExport';
import { captionRows } from './captionRows';
import { EffectSection } from './EffectSection';
import { EffectsTab } from './EffectsTab';
import './export.css';
import { exportSourceRange, rangeFacts } from './exportRange';
import { ExportSummary } from './ExportSummary';
import { firstSettings } from './firstSettings';
import { mediaRows } from './mediaRows';
import { MetadataTab } from './MetadataTab';
import { sendExport } from './sendExport';
import { LOUDNESS_ROWS, shownSound, soundRows } from './soundRows';
import { videoRows } from './videoRows';

/**
 * The untranslated words serve as values of the tab state and are translated when the options are
 * drawn, so a change of language doesn't touch the state.
 */
export const exportTabs = [markMessage('Video'), markMessage('Audio'), markMessage('Effects'), markMessage('Captions'), markMessage('Metadata')] as const;

function ExportMediaForm({ sequence, onClose }: { sequence: Sequence; onClose: () => void }) {
  const [settings, setSettings] = useState(() => firstSettings(sequence));
  const [tab, setTab] = useState<typeof exportTabs[number]>('Video');
  const [isBusy, setBusy] = useState(false);
  /** The file that the person last agreed to replace. */
  const [agreedPath, setAgreedPath] = useState<string>();
  // Merges into the newest settings, not those of the last render, so that two changes in a row
  // don't undo one another.
  const change = (changed: Partial<ExportSettings>) => setSettings((before) => ({ ...before, ...changed }));
  const form = { values: settings, onChange: setSettings };
  // Effects are nested one level deeper, so they are merged here first; passing a single effect to
  // `change` directly would drop the others.
  const changeEffects = (effects: ExportSettings['effects']) => change({ effects: { ...settings.effects, ...effects } });
  const facts = rangeFacts(sequence);
  const { frameWidth, frameHeight } = sequence.settings;
  // Falls back to the sequence's first caption track if the settings select none, and `taken`
  // stays undefined where there is no track at all. With two tracks to burn in, `others` holds
  // one, and the form then shows no single track as chosen.
  const [taken = sequence.captionTracks[0], ...others] = exportedCaptions({ sequence, settings });

  // Taken out as a plain number: the effect below runs again when the first frame moves, but not
  // when just the end of the range does.
  const [begins] = exportSourceRange(settings, facts);
  useEffect(() => expectExport(currentProject(), sequence, begins), [sequence, begins]);

  /** Whether a film was made of what is marked. That is over with the dialog: until then, another format may take the same range. */
  const hasUsedMarks = useRef(false);
  const close = () => {
    if (hasUsedMarks.current) touchProject((_, shown) => { Object.assign(shown!, { inPoint: null, outPoint: null }); });
    onClose();
  };

  // Resolves without closing if the export wasn't accepted, so the choices remain for another try.
  // The busy state disables both buttons while the answer is awaited, and the check at the top
  // turns away a call that comes through regardless.
  const start = async (queue: boolean) => {
    if (isBusy) return;
    setBusy(true);
    const isAccepted = await sendExport(sequence, settings, { queue, agreedPath });
    setBusy(false);
    if (!isAccepted) return;
    // Once true it stays true: a later export of the entire sequence from the same dialog doesn't
    // save the marks from being cleared on closing.
    hasUsedMarks.current ||= settings.sourceRange === 'sequence-in-out';
    // The next film of that name would replace this one.
    setAgreedPath(undefined);
    if (!queue) close();
  };

  return (
    <EditorDialog
      title={t('Export Media')} width={692} confirmLabel={t('Export')} closeOnConfirm={false} confirmDisabled={isBusy}
      onConfirm={() => void start(false)} onClose={close}
      extraFooter={<Button size="sm" disabled={isBusy} onClick={() => void start(true)}>{t('Queue')}</Button>}
    >
      <div className="export-media">
        <div>
          <Form rows={mediaRows(settings, sequence, facts.duration, setAgreedPath)} {...form} />
          <SegmentedControl
            label={t('Settings')} value={tab} onChange={setTab} options={exportTabs.map((value) => ({ value, label: translateValue(value) }))}
          />
          <div className="export-media__tab" key={tab}>
            {tab === 'Video' && <Form rows={videoRows(settings, () => change({ width: frameWidth, height: frameHeight }))} {...form} />}
            {tab === 'Audio' && (
              <>
                <Form rows={soundRows(settings)} values={shownSound(settings)} onChange={setSettings} />
                <EffectSection
                  label={t('Normalise loudness on export (ITU-R BS.1770)')} rows={LOUDNESS_ROWS} effect={settings.effects.loudnessNormalization}
                  first={(before) => ({ targetLufs: before?.targetLufs ?? -23, truePeakDb: before?.truePeakDb ?? -1 })}
                  onChange={(loudnessNormalization) => changeEffects({ loudnessNormalization })}
                />
              </>
            )}
            {tab === 'Effects' && <EffectsTab effects={settings.effects} sequenceName={sequence.name} onChange={changeEffects} />}
            {tab === 'Captions' && (
              <Form
                rows={captionRows(sequence, settings.captions)}
                values={{ ...settings.captions, trackId: others.length > 0 ? undefined : taken?.id, format: captionFormat(settings.captions.format).id }}
                onChange={(captions) => change({ captions })}
              />
            )}
            {tab === 'Metadata' && <MetadataTab settings={settings} onChange={change} />}
          </div>
        </div>
        <ExportSummary settings={settings} sequence={sequence} range={exportSourceRange(settings, facts)} />
      </div>
    </EditorDialog>
  );
}

/**
 * Without an active sequence nothing is drawn. The form can therefore rely on having one when it
 * works out its first settings.
 */
const ExportMediaDialog: DialogView = ({ onClose }) => {
  const sequence = useSequence();
  return sequence && <ExportMediaForm sequence={sequence} onClose={onClose} />;
};

/**
 * The key is the name under which the dialog is registered.
 */
export default { export: ExportMediaDialog } satisfies DialogViews;
