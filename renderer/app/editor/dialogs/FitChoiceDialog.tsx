/*
 * Asks how clips of another shape should sit in a new frame and reports the id of the card that
 * was pressed. It changes no clip and doesn't close itself after a choice; both are up to the
 * caller. Cancelling calls onClose alone.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { IconName } from '../../../ui';
import { Button, Card, Dialog } from '../../../ui';

export type FitChoice = 'fit' | 'blur' | 'fill';

/**
 * The cards appear in this order. The id goes to onPick, and the rest of an entry is spread into
 * its Card.
 */
const CHOICES: readonly { id: FitChoice; icon: IconName; title: string; text: string }[] = [
  { id: 'fit', icon: 'aspect', title: t('Fit with bars'), text: t('The whole picture, with bars at the sides or top.') },
  { id: 'blur', icon: 'aspect', title: t('Blurred bars'), text: t('The whole picture over a blurred copy of itself.') },
  { id: 'fill', icon: 'crop', title: t('Fill the frame'), text: t('No bars; the edges are cut off.') },
];

export function FitChoiceDialog({ onClose, onPick }: { onClose(): void; onPick(choice: FitChoice): void }) {
  return (
    <Dialog
      open title={t('Some clips have another shape')} onClose={onClose}
      actions={<Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>}
    >
      <p>{t('How should they sit in the new frame? You can change it per clip later.')}</p>
      <div className="editor-fits" role="group" aria-label={t('How clips fit')}>
        {CHOICES.map(({ id, ...card }) => <Card key={id} {...card} onClick={() => onPick(id)} />)}
      </div>
    </Dialog>
  );
}
