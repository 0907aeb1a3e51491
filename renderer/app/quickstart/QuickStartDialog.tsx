import { useEffect, useRef, useState } from 'react';
import type { ReactNode } from 'react';
import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import type { Project, ShapeId } from '../../../src/core/model/project';
import { isProjectFile } from '../../../src/core/project/endings';
import { baseName, pathForFile } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { kindOf } from '../../model/media/media';
import { TRANSITIONS } from '../../model/simple/transitions';
import type { IconName } from '../../ui';
import { Button, CardText, ChoiceGroup, Dialog, SegmentedControl, SelectField, ToggleRow } from '../../ui';
import { lookAtPhotos } from '../editing/importPaths';
import { SHAPE_CHOICES, shapeName } from '../editing/shapes';
import { simpleStore } from '../store/simpleStore';
import './quickstart.css';
import type { SlideshowChoices } from './quickStarts';
import { createBeatMontage, createFromTemplate, createSlideshow } from './quickStarts';
import { TEMPLATES } from './templates';

export type QuickStartKind = 'beat' | 'slideshow' | 'template';

const TITLES: Readonly<Record<QuickStartKind, string>> = {
  beat: t('Beat montage'), slideshow: t('Photo slideshow'), template: t('Start from a template'),
};
const SHAPES = SHAPE_CHOICES.map(({ id, name }) => ({ value: id, label: name }));
const SHAPE_ICONS: Readonly<Record<ShapeId, IconName>> = { '16:9': 'monitor', '9:16': 'phone', '1:1': 'image', '4:5': 'image' };
const TEMPLATE_CHOICES = TEMPLATES.map((template) => ({ ...template, value: template.id }));
const PHOTO_SECONDS = [
  { value: 'fit', label: t('As long as the music lasts') },
  ...[2, 3, 4, 5, 8].map((s) => ({ value: String(s), label: t('{s} seconds', { s }) })),
];
const BETWEEN_PHOTOS = [
  { value: 'none', label: t('A straight cut') },
  ...TRANSITIONS.map(({ id, name }) => ({ value: id, label: translateValue(name) })),
];

const chooseMedia = () => invokeMain<string[]>('dialog:import');

/** The first song among files. Whoever chose more is told what becomes of them. */
function songOf(paths: readonly string[]): string | undefined {
  const [song, ...others] = paths.filter((path) => kindOf(path) === 'audio');
  if (others.length > 0) simpleStore.toast('info', t('The film begins with one song. Add the others behind it once it is open.'));
  return song;
}

interface FileRowProps {
  text: string;
  /** The button that chooses. */
  children: ReactNode;
}

/** Files that are dropped in the window, or in folders there, are meant for the dialog that asks for some. Projects open all the same. */
function useDroppedFiles(take: (paths: readonly string[]) => void): void {
  const latest = useRef(take);
  useEffect(() => { latest.current = take; });
  useEffect(() => {
    const drop = (event: DragEvent) => {
      const files = [...event.dataTransfer?.files ?? []];
      if (files.length === 0 || files.some(({ name }) => isProjectFile(name))) return;
      event.preventDefault();
      invokeMain<string[]>('media:expand', files.map(pathForFile).filter(Boolean))
        .then((paths) => latest.current(paths), (error: unknown) => simpleStore.toast('error', hostErrorMessage(error)));
    };
    // Before the window takes them for a film.
    window.addEventListener('drop', drop, { capture: true });
    return () => window.removeEventListener('drop', drop, { capture: true });
  }, []);
}

const FileRow = ({ text, children }: FileRowProps) => (
  <div className="mv-row"><span className="mv-cut" dir="auto">{text}</span>{children}</div>
);

interface QuickStartDialogProps {
  kind: QuickStartKind;
  onClose(): void;
}

/** Asks for the files and the manner of a quick start, and opens the film that it makes as unsaved work. */
export function QuickStartDialog({ kind, onClose }: QuickStartDialogProps) {
  const [shape, setShape] = useState<ShapeId>(simpleStore.get().startShape ?? (kind === 'beat' ? '9:16' : '16:9'));
  const [clips, setClips] = useState<readonly string[]>([]);
  const [song, setSong] = useState<string>();
  const [templateId, setTemplateId] = useState<string>();
  const [seconds, setSeconds] = useState('fit');
  const [manner, setManner] = useState<Omit<SlideshowChoices, 'secondsEach'>>({ transition: 'dissolve', kenBurns: true });
  const [busy, setBusy] = useState(false);
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => { shown.current = false; };
  }, []);

  const template = TEMPLATES.find(({ id }) => id === templateId);
  const isSlideshow = kind === 'slideshow';
  const complete = clips.length > 0 && (kind !== 'beat' || song !== undefined) && (kind !== 'template' || template !== undefined);

  const takeClips = (paths: readonly string[]) =>
    setClips((now) => [...new Set([...now, ...paths.filter((path) => kindOf(path) !== 'audio')])]);
  const addClips = async () => takeClips(await chooseMedia());
  const chooseSong = async () => {
    const chosen = await chooseMedia();
    if (chosen.length) setSong(songOf(chosen));
  };
  useDroppedFiles((paths) => {
    takeClips(paths);
    const dropped = songOf(paths);
    if (dropped) setSong(dropped);
  });
  const make = (): Promise<Project> => {
    const files = { clips, song };
    if (kind === 'beat') return createBeatMontage(shape, files);
    if (kind === 'template' && template) return createFromTemplate(template, files);
    return createSlideshow(shape, files, { ...manner, secondsEach: seconds === 'fit' ? undefined : Number(seconds) });
  };
  const create = async () => {
    setBusy(true);
    try {
      const project = await make();
      // Cancelled meanwhile, or another project was opened from the file manager.
      if (!shown.current) return;
      onClose();
      simpleStore.open(project, null, { dirty: true });
      void lookAtPhotos(Object.values(project.items));
    } catch (error) {
      if (shown.current) simpleStore.toast('error', hostErrorMessage(error));
    } finally {
      setBusy(false);
    }
  };

  return (
    <Dialog
      open title={TITLES[kind]} width={kind === 'template' ? 760 : 560} onClose={onClose} closesBeside={clips.length === 0 && !song}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="primary" icon="plus" busy={busy} disabled={!complete} onClick={() => void create()}>{t('Create project')}</Button>
        </>
      )}
    >
      <div className="quickstart">
        {kind === 'template'
          ? (
            <ChoiceGroup label={t('Templates')} className="mv-cards" options={TEMPLATE_CHOICES} value={templateId} onChange={setTemplateId}>
              {({ name, text, shape: its }) => <CardText icon={SHAPE_ICONS[its]} title={name} text={`${text} ${shapeName(its).replace(' ', '\u00a0')}.`} />}
            </ChoiceGroup>
          )
          : <SegmentedControl label={t('Shape of the video')} options={SHAPES} value={shape} onChange={setShape} />}
        <div>
          <FileRow
            text={isSlideshow
              ? t('{n, plural, =0 {No photos chosen yet} one {# photo or video} other {# photos and videos}}', { n: clips.length })
              : t('{n, plural, =0 {No clips chosen yet} one {# clip} other {# clips}}', { n: clips.length })}
          >
            <Button icon="plus" onClick={() => void addClips()}>{isSlideshow ? t('Add photos…') : t('Add clips…')}</Button>
          </FileRow>
          <FileRow text={song ? baseName(song) : kind === 'beat' ? t('Choose the song to cut to') : t('Music (optional)')}>
            <Button icon="music" onClick={() => void chooseSong()}>{song ? t('Change…') : t('Choose music…')}</Button>
          </FileRow>
        </div>
        {isSlideshow && (
          <>
            <div className="quickstart__pair">
              <SelectField label={t('Each photo shows for')} options={PHOTO_SECONDS} value={seconds} onChange={(event) => setSeconds(event.target.value)} />
              <SelectField
                label={t('Between photos')} options={BETWEEN_PHOTOS} value={manner.transition}
                onChange={(event) => setManner({ ...manner, transition: event.target.value })}
              />
            </div>
            <ToggleRow label={t('Slow zoom and drift on photos')} checked={manner.kenBurns} onChange={(kenBurns) => setManner({ ...manner, kenBurns })} />
          </>
        )}
        {kind === 'beat' && <p className="mv-hint">{t('A new shot every second beat (every fourth on fast songs). You can change any cut afterwards.')}</p>}
      </div>
    </Dialog>
  );
}
