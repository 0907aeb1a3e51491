/*
 * Asks for the name, place, sequence preset and renderer of a new project and starts it. The
 * values live in the form until Create, which is barred while they are incomplete or a start is
 * under way. `startNewProject` may take a while or decline, so the dialog closes itself only when
 * told that the project has begun. A failure or refusal leaves it open with what was entered.
 */
import { useEffect, useRef, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { FormRows } from '../../controls';
import { EditorDialog, Form, useFormValues } from '../../controls';
import { startNewProject } from '../../core/project/projectFiles';
import { rendererChoices } from '../../core/project/sequenceOptions';
import { DEFAULT_SEQUENCE_PRESET, findSequencePreset, sequencePresets } from '../../core/project/sequencePresets';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { tellFailure, toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

interface NewProject {
  name: string;
  location: string;
  preset: string;
  renderer: typeof rendererChoices[number]['value'];
}

const ROWS: FormRows<NewProject> = [
  { label: t('Name'), line: [{ control: 'text', field: 'name', label: t('Project name') }] },
  { control: 'path', field: 'location', label: t('Location'), browse: { kind: 'folder', title: t('Project location') } },
  { note: t('The first Save opens in this location. No project file is written until you save.') },
  null,
  {
    control: 'choice', field: 'preset', label: t('Sequence preset'),
    options: sequencePresets.map(({ id: value, name: label, group }) => ({ value, label, group })),
  },
  { control: 'choice', field: 'renderer', label: t('Renderer'), options: rendererChoices },
  { note: ({ preset }) => findSequencePreset(preset)?.description ?? '' },
];

/** No system refuses it as the name of a file. Below the blank stand control characters. */
const isFileName = (name: string) => name !== '' && !/[<>:"/\\|?*]/.test(name) && Array.from(name).every((letter) => letter >= ' ');

/**
 * Judged as it will be used, without blanks at either end: " Ridge " passes as "Ridge", three
 * blanks count as empty. Without known paths the location starts empty, so Create waits for one.
 */
const isComplete = ({ name, location }: NewProject) => isFileName(name.trim()) && location.trim() !== '';

const NewProjectDialog: DialogView = ({ onClose }) => {
  const form = useFormValues<NewProject>(() => ({
    name: t('Untitled Project'), location: getState().info?.paths.documents ?? '', preset: DEFAULT_SEQUENCE_PRESET, renderer: 'default',
  }));
  const [isCreating, setCreating] = useState(false);
  // A ref and not state: the callback given to `startNewProject` must see the present value, not
  // that of the render in which Create was pressed.
  const isOpen = useRef(true);
  useEffect(() => {
    // Set again because React's strict mode runs the cleanup and then the effect once more on
    // mounting; the ref would otherwise stay false.
    isOpen.current = true;
    return () => { isOpen.current = false; };
  }, []);

  const create = async () => {
    const { name, location: directory, preset, renderer } = form.values;
    setCreating(true);
    try {
      // "default" is the form's word for no choice and goes out as `undefined`, so the project
      // gets no override. `isCurrent` lets the start find out later whether this dialog is still
      // there.
      const isStarted = await startNewProject(name.trim(), preset, {
        directory, renderer: renderer === 'default' ? undefined : renderer,
        isCurrent: () => isOpen.current,
      });
      if (isStarted) {
        toast('success', t('Created {name}.', { name }));
        onClose();
      }
    } catch (error) {
      tellFailure('new-project', error);
    } finally {
      setCreating(false);
    }
  };
  return (
    <EditorDialog
      title={t('New Project')} width={520} confirmLabel={t('Create')} closeOnConfirm={false} confirmDisabled={isCreating || !isComplete(form.values)}
      onConfirm={() => void create()} onClose={onClose}
    >
      <Form rows={ROWS} {...form} />
    </EditorDialog>
  );
};

export default { 'new-project': NewProjectDialog } satisfies DialogViews;
