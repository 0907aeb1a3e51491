import { useEffect, useMemo, useState } from 'react';
import { fixed, t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { faultIn } from '../../bridge/faults';
import { formatTime } from '../../bridge/formatTime';
import { invokeMain } from '../../bridge/invoke';
import { LONGEST_MEASURED } from '../../media/export/exportVideo';
import { damagedPhotos } from '../../media/strips/thumbnails';
import { Button, CardText, ChoiceGroup, Dialog, SelectField, TextField, ToggleRow, WarningLine } from '../../ui';
import { placedItemIds } from '../library/mediaItems';
import { keepNumber, keptNumber } from '../store/kept';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { useIsToolAtWork } from '../tools/toolRuns';
import { ChaptersRow } from './ChaptersRow';
import type { BlackParts, ExportChoices } from './choices';
import { blackParts, estimatedBytes, filmSeconds, settingsFor, startExport, usualDestination } from './choices';
import type { ExportFormat, Quality, VideoCodec } from './destinations';
import { EXPORT_DESTINATIONS, EXPORT_FORMATS, QUALITIES } from './destinations';
import { canEncode, VIDEO_CODECS } from './encoders';
import './export.css';
import { exportSize, maxExportHeight, sizeLabel, SIZES } from './sizes';

const LOUDNESS = 'vyk.evenLoudness';
/** Stretches without a picture that are told by their times, and damaged photos by their names. */
const MOST_TOLD = 3;
const DESTINATIONS = EXPORT_DESTINATIONS.map((destination) => ({ ...destination, value: destination.id }));

interface ExportDialogProps {
  open: boolean;
  onClose(): void;
}

/** Asks where the film is going, and starts its export. */
export function ExportDialog({ open, onClose }: ExportDialogProps) {
  const project = useStore((state) => state.project);
  return open && project && <OpenDialog project={project} onClose={onClose} />;
}

/** Which codecs this computer encodes; nothing until all have answered. */
function useEncoders(): Partial<Record<VideoCodec, boolean>> {
  const [encoders, setEncoders] = useState<Partial<Record<VideoCodec, boolean>>>({});
  useEffect(() => {
    void Promise.all(VIDEO_CODECS.map(async (codec) => [codec, await canEncode(codec, 1920, 1080)] as const))
      .then((answers) => setEncoders(Object.fromEntries(answers)));
  }, []);
  return encoders;
}

function formatOptions(encoders: Partial<Record<VideoCodec, boolean>>) {
  return EXPORT_FORMATS.map(({ value, codec, text }) => {
    const disabled = value !== 'mp4-avc' && value !== 'gif' && encoders[codec] === false;
    const isMissing = disabled && value !== 'webm-vp9';
    return { value, disabled, label: isMissing ? `${text} (${t('not on this PC')})` : text };
  });
}

/** The first ones, by their times. */
function stretchesText(stretches: readonly (readonly [from: number, to: number])[]): string {
  const told = stretches.slice(0, MOST_TOLD).map(([from, to]) => `${formatTime(from, true)} → ${formatTime(to, true)}`);
  return told.join(', ') + (stretches.length > MOST_TOLD ? ', …' : '');
}

function blackWarnings({ gaps, titles, sound }: BlackParts): string[] {
  return [
    gaps.length > 0 && t('Black, without a picture: {stretches}.', { stretches: stretchesText(gaps) }),
    titles > 0
      && t('A text or logo stays on black for {seconds} s after the last picture.', { seconds: fixed(Math.max(0.1, titles), 1) }),
    sound >= 1
      && t('The last {length} are black, as a sound goes on. “End with the video” shortens selected music.', { length: formatTime(sound) }),
  ].filter((warning) => warning !== false);
}

/** The files of photos in the film over which its export would fail, perhaps after a long time. */
function useDamagedPhotos(project: Project): readonly string[] {
  const [names, setNames] = useState<readonly string[]>([]);
  useEffect(() => {
    let isOpen = true;
    const { missing } = simpleStore.get();
    const shown = [...placedItemIds(project)].flatMap((id) => project.items[id] ?? []).filter(({ media }) => media && !missing.includes(media.path));
    void damagedPhotos(shown).then((damaged) => { if (isOpen) setNames(damaged.map(({ media }) => media!.fileName)); });
    return () => { isOpen = false; };
  }, [project]);
  return names;
}

function OpenDialog({ project, onClose }: { project: Project; onClose(): void }) {
  const [choices, setChoices] = useState<ExportChoices>(() => ({
    ...settingsFor(project, usualDestination(project)), name: project.name, folder: '', loudness: keptNumber(LOUDNESS) === 1,
  }));
  const change = (part: Partial<ExportChoices>) => setChoices((now) => ({ ...now, ...part }));
  const encoders = useEncoders();
  useEffect(() => {
    void invokeMain<string>('export:defaultDir').then((folder) => setChoices((now) => ({ ...now, folder }))).catch(faultIn('export:defaultDir'));
  }, []);

  const { destination, name, folder, size, format } = choices;
  const frame = exportSize(project, size);
  const seconds = filmSeconds(project);
  const black = useMemo(() => blackParts(project), [project]);
  const damaged = useDamagedPhotos(project);
  const isUnfinished = useIsToolAtWork();
  const codec = EXPORT_FORMATS.find(({ value }) => value === format)!.codec;
  const isSound = destination.id === 'sound';
  const warnings = [
    ...isSound ? [] : blackWarnings(black),
    ...isSound ? [] : damaged.slice(0, MOST_TOLD).map((file) => t('{file} gives no picture. Replace it, or take it out of the film.', { file })),
    ...destination.id === 'social' && frame.width > frame.height ? [t('This film is wide. For phones, choose “9:16 Vertical” at the top.')] : [],
    ...choices.loudness && !isSound && format !== 'gif' && seconds > LONGEST_MEASURED
      ? [t('The loudness stays as it is: it can be evened out in videos of up to {minutes} minutes.', { minutes: String(LONGEST_MEASURED / 60) })] : [],
    ...isUnfinished ? [t('A tool is still at work on this film. The video would lack its result.')] : [],
  ];
  const ready = seconds > 0 && name.trim() !== '' && folder !== '' && (isSound || format === 'gif' || encoders[codec] !== false);
  const largest = maxExportHeight(project);
  const sizes = [...new Set([...SIZES.filter((lines) => lines <= largest), size])].sort((a, b) => a - b);

  const chooseFolder = async () => {
    const chosen = await invokeMain<string | null>('dialog:folder', folder);
    if (chosen) change({ folder: chosen });
  };
  const start = () => {
    onClose();
    simpleStore.applyPendingEdits();
    startExport(simpleStore.get().project ?? project, choices);
  };

  return (
    <Dialog
      open title={t('Export video')} width={760} onClose={onClose}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="primary" icon="upload" disabled={!ready} onClick={start}>{t('Export')}</Button>
        </>
      )}
    >
      <div className="export">
        <section>
          <h3 className="mv-label">{t('Where is the video going?')}</h3>
          <ChoiceGroup
            label={t('Where is the video going?')} className="mv-cards" options={DESTINATIONS} value={destination.id}
            onChange={(id) => change(settingsFor(project, EXPORT_DESTINATIONS.find((one) => one.id === id)!))}
          >
            {({ icon, name: title, text, height }) => (
              <CardText icon={icon} title={title} text={text(sizeLabel(exportSize(project, Math.min(height, largest))))} />
            )}
          </ChoiceGroup>
        </section>
        <div className="export__fields">
          <TextField
            label={t('File name')} value={name} onChange={(event) => change({ name: event.target.value })}
            onKeyDown={(event) => { if (event.key === 'Enter' && ready) start(); }}
          />
          <div className="export__folder">
            <TextField label={t('Folder')} value={folder} readOnly />
            <Button icon="folder-open" onClick={() => void chooseFolder()}>{t('Change…')}</Button>
          </div>
          {!isSound && (
            <>
              <SelectField
                label={t('Size')} value={size} onChange={(event) => change({ size: Number(event.target.value) })}
                options={sizes.map((lines) => ({ value: String(lines), label: sizeLabel(exportSize(project, lines)) }))}
              />
              <SelectField
                label={t('Quality')} options={QUALITIES} value={choices.quality}
                onChange={(event) => change({ quality: event.target.value as Quality })}
              />
              <SelectField
                label={t('Format')} options={formatOptions(encoders)} value={format}
                onChange={(event) => change({ format: event.target.value as ExportFormat['value'] })}
              />
            </>
          )}
        </div>
        <ToggleRow
          label={t('Even out the loudness (like YouTube and Spotify)')} checked={choices.loudness}
          onChange={(loudness) => {
            keepNumber(LOUDNESS, Number(loudness));
            change({ loudness });
          }}
        />
        <div className="export__notes">
          <p className="mv-hint">
            {t('{length} long, about {size} MB.', {
              length: formatTime(seconds), size: Math.max(1, Math.round(estimatedBytes(project, choices) / 1e6)),
            })}
          </p>
          {destination.id === 'youtube' && <ChaptersRow project={project} />}
          {warnings.map((warning) => <WarningLine key={warning}>{warning}</WarningLine>)}
        </div>
      </div>
    </Dialog>
  );
}
