import { useMemo } from 'react';
import type { KeyboardEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import type { ClipQuery } from '../../../model/placing/findClips';
import { findClips } from '../../../model/placing/findClips';
import { isTextEntry, ListBox } from '../../../ui';
import type { FormRows } from '../../controls';
import { EditorDialog, Form, useFormValues } from '../../controls';
import { dispatch } from '../../core/registry/commands';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { activeOf } from '../../core/store/edits';
import { selectClips } from '../../core/store/selection';
import { set } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { seek } from '../../media/transport';
import './items.css';

const ROWS: FormRows<Required<ClipQuery>> = [
  { control: 'text', field: 'query', label: t('Find'), hideLabel: true, placeholder: t('Find clips in the sequence…') },
  {
    label: '',
    line: [
      {
        control: 'choice', field: 'column', label: t('Column'),
        options: [{ value: 'all', label: t('All') }, { value: 'name', label: t('Name') }, { value: 'label', label: t('Label') }, { value: 'comment', label: t('Comment') }],
      },
      { control: 'checkbox', field: 'matchCase', label: t('Match case') },
    ],
  },
];

const FindDialog: DialogView = ({ onClose }) => {
  const form = useFormValues<Required<ClipQuery>>({ query: '', column: 'all', matchCase: false });
  const project = useApp((state) => state.project);
  const selected = useApp(({ selection }) => selection.clipIds);
  const sequence = activeOf(project);
  const { query } = form.values;
  const found = useMemo(() => (sequence && query ? findClips({ project, sequence }, form.values) : []), [project, sequence, query, form.values]);
  const goToNext = ({ key, target }: KeyboardEvent) => {
    if (key !== 'Enter' || !isTextEntry(target) || !query) return;
    set({ clipQuery: form.values });
    void dispatch('edit.findFaces');
  };
  return (
    <EditorDialog title={t('Find')} cancelLabel={t('Close')} onCancel={() => { if (query) set({ clipQuery: form.values }); }} onClose={onClose}>
      <div onKeyDown={goToNext}><Form rows={ROWS} {...form} /></div>
      {sequence && found.length > 0 ? (
        <ListBox
          label={t('Found clips')} className="mv-list--rows found-clips" items={found} keyOf={({ id }) => id} isSelected={({ id }) => selected.includes(id)}
          onPress={({ id, start }) => {
            selectClips([id]);
            seek(start);
          }}
        >
          {({ name, start }) => (
            <>
              <span className="mv-cut" dir="auto">{name}</span>
              <span className="timecode">{formatFramesAs(start, sequence.settings.timebase, sequence.settings.displayFormat)}</span>
            </>
          )}
        </ListBox>
      ) : <p className="found-clips">{query ? t('No matches.') : t('Type to search.')}</p>}
    </EditorDialog>
  );
};

export default { find: FindDialog } satisfies DialogViews;
