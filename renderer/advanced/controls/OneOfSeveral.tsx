import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { selectedClips } from '../core/commands/subjects';
import { useApp } from '../core/store/useApp';

/** Says, where several clips of a kind are selected, that the panel changes one of them. */
export function OneOfSeveral({ clip: { kind } }: { clip: Clip }) {
  const n = useApp(() => selectedClips().filter((clip) => clip.kind === kind).length);
  return n > 1 && (
    <output data-tip={t('{n} clips are selected. Only this one is changed here: copy it, then use Paste Attributes for the others.', { n })}>
      {t('1 of {n}', { n })}
    </output>
  );
}
