import { t } from '../../../packages/app-core/i18n/translator';
import { useFontFamilies } from '../../media/reading/installedFonts';
import { fontOptions, fontStack } from '../../render/overlay/fonts';
import { FieldRow, SelectField } from '../../ui';

/** A font, each shown in its own letters. */
export function FontField({ font, onChange }: { font: string; onChange(font: string): void }) {
  const fonts = useFontFamilies();
  return (
    <FieldRow label={t('Font')}>
      <SelectField
        label={t('Font')} hideLabel value={font} style={{ fontFamily: fontStack(font) }}
        onChange={({ target }) => onChange(target.value)}
        options={fontOptions(fonts, font)}
      />
    </FieldRow>
  );
}
