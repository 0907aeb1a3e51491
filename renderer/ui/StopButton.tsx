import { t } from '../../packages/app-core/i18n/translator';
import type { ButtonProps } from './Button';
import { Button } from './Button';
import { isFirstPress } from './isFirstPress';

export interface StopButtonProps extends Omit<ButtonProps, 'children' | 'onClick'> {
  onStop(): void;
}

/** Ends what a button in its place began. The second press of a double-click there isn't meant for it. */
export function StopButton({ onStop, ...rest }: StopButtonProps) {
  return <Button {...rest} onClick={(event) => { if (isFirstPress(event)) onStop(); }}>{t('Stop')}</Button>;
}
