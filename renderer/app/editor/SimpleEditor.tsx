/*
 * Lays out the whole simple editor and decides which of its dialogs is open. Header, rail,
 * timeline and keys report through callbacks, which set local state here or commit a change to the
 * project in the store. A change of shape may take two passes, with a question about fitting in
 * between. Leaving goes through one function that stops playback, asks about unsaved work and only
 * then closes the film. The frame draws nothing without a project, and the children that assert a
 * loaded one rely on that.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { followFonts } from '../../media/reading/installedFonts';
import { fitChoiceOf, misfits, setFitChoice, setShape } from '../../model/simple/fit';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { PanelGap, Toast } from '../../ui';
import { onEditorEvent } from '../editing/events';
import { ExportDialog } from '../export/ExportDialog';
import { Inspector } from '../inspector/Inspector';
import { LibraryPanel } from '../library/LibraryPanel';
import { Player } from '../player/Player';
import { stopPlayback } from '../player/transport';
import { mayLeaveFilm } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { panelHeight } from '../timeline/scene';
import { Timeline } from '../timeline/Timeline';
import type { CollectProgress } from './collectProject';
import { collectProject } from './collectProject';
import { CoachMarks } from './dialogs/CoachMarks';
import { CustomShapeDialog } from './dialogs/CustomShapeDialog';
import { FindMissingDialog } from './dialogs/FindMissingDialog';
import type { FitChoice } from './dialogs/FitChoiceDialog';
import { FitChoiceDialog } from './dialogs/FitChoiceDialog';
import { FullScreenPreview } from './dialogs/FullScreenPreview';
import { SaveBeforeBackDialog } from './dialogs/SaveBeforeBackDialog';
import { ScreenRecordDialog } from './dialogs/ScreenRecordDialog';
import { ShortcutsDialog } from './dialogs/ShortcutsDialog';
import { VoiceOverBar } from './dialogs/VoiceOverBar';
import './editor.css';
import { EditorHeader } from './EditorHeader';
import { EditorTitle } from './EditorTitle';
import { InfoBars } from './InfoBars';
import { Rail } from './Rail';
import type { ShapeChange } from './shapeChange';
import { StatusBar } from './StatusBar';
import { useEditorKeys } from './useEditorKeys';
import { tellLost } from './tellLost';
import { useMissingFiles } from './useMissingFiles';
import { usePanelSizes } from './usePanelSizes';

/** Leaves the film for a page of the home screen, unless its person stays with what is unsaved. */
async function leaveFor(page: SimpleState['page']): Promise<void> {
  stopPlayback();
  // Remembers which opening this is about. The question can stay up for a while, and if another
  // film has been opened by the time it is answered, that one must not be closed.
  const { opening } = simpleStore;
  if (!await mayLeaveFilm() || simpleStore.opening !== opening) return;
  // The page is set before the film is closed, so the destination is already in the store when the
  // project goes away.
  simpleStore.set({ page });
  simpleStore.close();
}

/**
 * Reads the page when it is called, so going back leads to the page the store holds at that
 * moment.
 */
const back = () => void leaveFor(simpleStore.get().page);

/**
 * One value for these five means that at most one is open, and opening another replaces it. The
 * voice-over bar, full screen and the question about fitting have their own state.
 */
type OpenThing = 'export' | 'shortcuts' | 'missing' | 'record' | 'customShape' | null;

/** The screen of the simple editor: everything around the film, and the dialogs that its parts open. */
export function SimpleEditor({ onUpdates }: { onUpdates(): void }) {
  // Only what an edit hardly ever changes: with this screen, everything on it is drawn again.
  const settings = useStore(({ project }) => project && seqOf(project).settings);
  // Selects just the height and not the sequence, in keeping with the note above; the panel sizes
  // are worked out from it.
  const lanesHeight = useStore(({ project }) => (project ? panelHeight(seqOf(project)) : 0));
  // The cut is compared with null because 0 is a value too: a plain truth test would take cut 0
  // for none. While this is false, the inspector and its gap are left out.
  const inspecting = useStore((state) => state.selection.length > 0 || state.cut !== null);
  const importing = useStore((state) => state.importing);
  const [open, setOpen] = useState<OpenThing>(null);
  const [fullScreen, setFullScreen] = useState(false);
  const [voiceOver, setVoiceOver] = useState(false);
  // A shape change on hold until the person has said how pictures should fit. The dialog's handler
  // clears it first and then still passes on the value from its own render, so the change isn't
  // lost.
  const [pendingShape, setPendingShape] = useState<ShapeChange | null>(null);
  // Handed to collectProject as its progress callback; the toast stays for as long as this isn't
  // null.
  const [collecting, setCollecting] = useState<CollectProgress | null>(null);
  const sizes = usePanelSizes(lanesHeight);
  useMissingFiles();
  useEffect(followFonts, []);
  useEffect(tellLost, []);

  // Subscribes once, when the screen is mounted, so these handlers never see later values of the
  // state around them.
  useEffect(() => {
    const ends = [
      // They ask about the film before. A recording is nobody's yet.
      simpleStore.whenOpened(() => {
        // The updater form is needed to read the dialog that is open now, and not the one from the
        // first render.
        setOpen((thing) => (thing === 'record' ? thing : null));
        setPendingShape(null);
      }),
      onEditorEvent('vyk:export', () => setOpen('export')),
      onEditorEvent('vyk:record', () => setOpen('record')),
    ];
    // Each subscription returned the function that ends it. Without these calls, a screen that is
    // gone would go on reacting to events.
    return () => { for (const end of ends) end(); };
  }, []);

  // Runs once or twice for each change. The first call, without a fit, either commits at once or
  // puts the change on hold and opens the question; the answer calls it again with a fit, which
  // skips the test and commits.
  const changeShape = (change: ShapeChange, fit?: FitChoice) => {
    // Read afresh from the store, because the project may have been edited since this screen was
    // last drawn.
    const current = simpleStore.get().project;
    if (!current) return;
    // Asks only if the project has no stored choice and something wouldn't fit the new size. Once
    // an answer is stored, later changes of shape go through without a question.
    if (!fit && fitChoiceOf(current) === null && misfits(current, change.width, change.height) > 0) {
      setPendingShape(change);
      return;
    }
    // The choice and the shape go into the same commit, so they are one step under the name
    // "Change shape". The choice is written first, so the draft already holds it when the shape is
    // set.
    simpleStore.commit(t('Change shape'), (draft) => {
      if (fit) setFitChoice(draft, fit);
      setShape(draft, change.width, change.height, change.shape);
    });
  };
  const openExport = () => {
    // The header's button is disabled for an empty film, but the keyboard comes here as well, so
    // the length is checked again.
    const { project: current } = simpleStore.get();
    if (current && filmLength(seqOf(current)) > 0) setOpen('export');
  };
  useEditorKeys({
    back, openExport, openShortcuts: () => setOpen('shortcuts'), fullScreen, setFullScreen,
  });

  // Has to stay below every hook: React needs the same hooks in the same order on each render,
  // with or without a project.
  if (!settings) return null;
  // Shared by the dialogs kept in the open state. Picking a custom size calls it before changing
  // the shape, so the question about fitting doesn't appear on top of that dialog.
  const close = () => setOpen(null);
  return (
    <main className={inspecting ? 'editor is-inspecting' : 'editor'} style={sizes.style}>
      <EditorTitle onBack={back} onHelp={() => setOpen('shortcuts')} />
      <Rail onSettings={() => void leaveFor('settings')} onUpdates={onUpdates} />
      <EditorHeader
        onShape={changeShape} onCustomShape={() => setOpen('customShape')} onExport={openExport}
        onShortcuts={() => setOpen('shortcuts')} onCollect={() => void collectProject(setCollecting)}
      />
      <div className="editor-bars">
        <InfoBars onFindMissing={() => setOpen('missing')} />
        {voiceOver && <VoiceOverBar onClose={() => setVoiceOver(false)} />}
      </div>
      <div className="editor-work">
        <LibraryPanel />
        <PanelGap label={t('Width of the library')} direction="row" {...sizes.library} />
        <Player fullScreen={fullScreen} onFullScreen={setFullScreen} />
        {inspecting && (
          <>
            <PanelGap label={t('Width of the inspector')} direction="row" perPixel={-1} {...sizes.inspector} />
            <Inspector />
          </>
        )}
      </div>
      <div className="editor-gap"><PanelGap label={t('Height of the timeline')} direction="column" perPixel={-1} {...sizes.timeline} /></div>
      <Timeline onVoiceOver={() => setVoiceOver(true)} />
      <StatusBar />

      <ExportDialog open={open === 'export'} onClose={close} />
      <ShortcutsDialog open={open === 'shortcuts'} onClose={close} />
      <FindMissingDialog open={open === 'missing'} onClose={close} />
      {open === 'record' && <ScreenRecordDialog onClose={close} />}
      {open === 'customShape' && (
        <CustomShapeDialog
          width={settings.frameWidth} height={settings.frameHeight} onClose={close}
          onPick={(width, height) => { close(); changeShape({ width, height, shape: 'custom' }); }}
        />
      )}
      {pendingShape && (
        <FitChoiceDialog
          onClose={() => setPendingShape(null)}
          onPick={(choice) => { setPendingShape(null); changeShape(pendingShape, choice); }}
        />
      )}
      <SaveBeforeBackDialog />
      {fullScreen && <FullScreenPreview onClose={() => setFullScreen(false)} />}
      <CoachMarks />
      {importing > 0 && (
        <Toast>{t('{n, plural, one {Importing # file…} other {Importing # files…}}', { n: importing })}</Toast>
      )}
      {collecting && (
        <Toast>{t('Collecting files: {done} of {total}', { done: collecting.done, total: collecting.total })}</Toast>
      )}
    </main>
  );
}
