import { t } from '../../../../packages/app-core/i18n/translator';
import { LARGEST_LOOK_FILE } from '../../../../src/core/color/lookFile';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { writeParam } from '../../../model/attributes/writeParam';
import { lutFile, registerLutFile } from '../../../render/files/lutFiles';
import { SelectField, useLoaded } from '../../../ui';
import { host } from '../../core/host/hostAdapter';
import type { RuzudodTarget } from '../../core/state/color';
import { projectCheckpoint } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { gradeParam } from './gradeValue';
import { NamedRow } from './settings';
import { useSetting, useShownGrade } from './shownGrade';
import { updateRuzudod } from './target';

/** Fails, in words for people, for what is no colour table. */
async function readLut(path: string): Promise<void> {
  await registerLutFile(path, new Blob([await host.media.readFile(path, LARGEST_LOOK_FILE)]));
}

/** Asks for a colour table. One that can't be read isn't taken. */
async function browseInputLut(target: RuzudodTarget): Promise<void> {
  const { edits } = projectCheckpoint();
  try {
    const [path] = await host.dialog.open({ title: t('Browse for LUT'), filters: [{ name: t('LUT'), extensions: ['cube', 'look'] }] });
    if (path === undefined) return;
    // Also one that is in use: it may have been written anew.
    await readLut(path);
    if (projectCheckpoint().edits !== edits) return;
    updateRuzudod(target, t('Input LUT'), (grade, time) => {
      writeParam(grade, 'inputLUTFile', path, time);
      writeParam(grade, 'inputLUT', 'custom', time);
    });
  } catch (error) {
    toast('error', t('Could not select the LUT.'), hostErrorMessage(error));
  }
}

/** Names a colour table that is gone: the grade is drawn without it. */
export function MissingTable({ path }: { path: string }) {
  const fault = useLoaded(path || null, () => ({ value: lutFile(path) ? Promise.resolve(null) : readLut(path).then(() => null, hostErrorMessage) }));
  return fault !== null && (
    <p className="grade-warning" role="status">{t('{file} can’t be read, and the grade goes without it: {reason}', { file: baseName(path), reason: fault })}</p>
  );
}

/** The value under which the list offers the file that is in use. */
const CHOSEN = 'chosen file';

/** Colour tables for the pictures of cameras, and any other from a file. */
export function InputLut() {
  const { target } = useShownGrade();
  const { value, onCommit } = useSetting<string>('inputLUT');
  const { value: path } = useSetting<string>('inputLUTFile');
  const { name, options = [] } = gradeParam('inputLUT');
  const isFile = value === 'custom' && path !== '';
  const all = [...isFile ? [{ value: CHOSEN, label: baseName(path) }] : [], ...options.map((option) => ({ ...option, value: String(option.value) }))];
  return (
    <>
      <NamedRow label={name}>
        <SelectField
          label={name} hideLabel size="sm" options={all} value={isFile ? CHOSEN : value}
          onChange={({ target: { value: chosen } }) => {
            if (chosen !== 'custom') onCommit(chosen);
            else if (target) void browseInputLut(target);
          }}
        />
      </NamedRow>
      {isFile && <MissingTable path={path} />}
    </>
  );
}
