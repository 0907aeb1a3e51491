/*
 * Builds the rows of the export form that settle format, preset, output file and range. The rows
 * read the current settings and hand changes back to the form, while the rules for what a format
 * or a preset drags along stay in `formatChoice`. The sequence supplies the proposed file name,
 * the timebase for timecodes and the size and rate that some presets take over.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { EXPORT_FORMATS, formatById } from '../../../../src/core/export/exportFormats';
import { presetGroups } from '../../../../src/core/export/exportPresets';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import { SelectField } from '../../../ui';
import { TimecodeField } from '../../controls';
import type { FormRows } from '../../controls';
import type { Sequence } from '../../../../src/core/model/sequence';
import { shownPreset, withFormat, withPreset } from './formatChoice';
import { endingOf } from './outputPath';

const FORMATS = EXPORT_FORMATS.map(({ id, label }) => ({ value: id, label }));
/**
 * Groups are flattened to one list; each option carries its group along, so that the select field
 * can still tell them apart.
 */
const PRESETS = presetGroups().flatMap(({ group, presets }) => presets.map(({ id, name }) => ({ value: id, label: name, group })));

/** What is exported, as what and where to. `onChosen` hears of a file that the person agreed to replace. */
export function mediaRows(
  settings: ExportSettings, { name, settings: source }: Sequence, duration: number, onChosen: (path: string) => void,
): FormRows<ExportSettings> {
  const { label } = formatById(settings.format);
  const ending = endingOf(settings);
  // `settings` still holds the former format here and `values` the new one. `withFormat` needs
  // both: coming from a format of sound alone, for example, it switches the picture on again.
  return [
    { control: 'choice', field: 'format', label: t('Format'), options: FORMATS, also: (values) => withFormat(settings, values.format) },
    {
      label: t('Preset'),
      // An altered preset has no shown id, which becomes the empty value and so "Custom". Choosing
      // "Custom" by hand clears the id alone and leaves what the preset had set; choosing a preset
      // replaces the settings as a whole.
      draw: (values, change) => (
        <div className="form__control is-choice">
          <SelectField
            label={t('Preset')} hideLabel value={shownPreset(values) ?? ''} options={[{ value: '', label: t('Custom') }, ...PRESETS]}
            onChange={({ target: { value: id } }) => change(id ? withPreset(values, id, source) : { presetId: undefined })}
          />
        </div>
      ),
    },
    {
      control: 'path', field: 'outputPath', label: t('Output'), name: t('Output path'),
      browse: { kind: 'save', title: t('Export to'), filters: [{ name: label, extensions: [ending.slice(1)] }], proposal: stripExtension(name) + ending, onChosen },
    },
    {
      control: 'choice', field: 'sourceRange', label: t('Range'), name: t('Source range'),
      options: [
        { value: 'entire-sequence', label: t('Entire Sequence') }, { value: 'sequence-in-out', label: t('Sequence In/Out') },
        { value: 'work-area', label: t('Work Area') }, { value: 'custom', label: t('Custom') },
      ],
    },
    {
      shown: ({ sourceRange }) => sourceRange === 'custom',
      // Unset edges appear as 0 and the full duration, the same fallbacks that `exportSourceRange`
      // exports by.
      draw: ({ customStartFrame = 0, customEndFrame = duration }, change) => (
        <>
          <TimecodeField label={t('Custom start')} rate={source.timebase} value={customStartFrame} onCommit={(frame) => change({ customStartFrame: frame })} />
          {' → '}
          <TimecodeField label={t('Custom end')} rate={source.timebase} value={customEndFrame} onCommit={(frame) => change({ customEndFrame: frame })} />
        </>
      ),
    },
  ];
}
