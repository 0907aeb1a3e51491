/*
 * Asks for a frame width and height and hands them on as even numbers within the limits. Both
 * fields are kept as text with digits only, so a half-typed number may stand there for a while.
 * The button and the form's submit go through the same check.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Dialog, TextField } from '../../../ui';

const LEAST = 240;
const MOST = 4096;

/**
 * An emptied field counts as 0 here and is therefore too small.
 */
const isSide = (text: string) => Number(text) >= LEAST && Number(text) <= MOST;
/** Encoders want even sizes. */
const evenSide = (text: string) => Math.min(MOST, Math.max(LEAST, Math.round(Number(text) / 2) * 2));

interface CustomShapeDialogProps {
  width: number;
  height: number;
  onClose(): void;
  onPick(width: number, height: number): void;
}

export function CustomShapeDialog({ width, height, onClose, onPick }: CustomShapeDialogProps) {
  const [sides, setSides] = useState({ width: String(width), height: String(height) });
  const field = (side: 'width' | 'height', label: string) => (
    <TextField
      label={label} inputMode="numeric" value={sides[side]}
      onChange={(event) => setSides({ ...sides, [side]: event.target.value.replace(/\D/g, '') })}
    />
  );
  const usable = isSide(sides.width) && isSide(sides.height);
  // Rounding happens only now, so the fields don't change under the person's hands: 1081 is handed
  // on as 1082, and 4095 as 4096.
  const use = () => { if (usable) onPick(evenSide(sides.width), evenSide(sides.height)); };
  return (
    <Dialog
      open title={t('Custom shape')} onClose={onClose}
      actions={(
        <>
          <Button variant="ghost" onClick={onClose}>{t('Cancel')}</Button>
          <Button variant="primary" disabled={!usable} onClick={use}>{t('Use this shape')}</Button>
        </>
      )}
    >
      <form className="editor-sides" onSubmit={(event) => { event.preventDefault(); use(); }}>
        {field('width', t('Width (pixels)'))}
        {field('height', t('Height (pixels)'))}
        <button type="submit" hidden />
      </form>
      <p className="mv-hint">{t('Between 240 and 4096 pixels each side.')}</p>
    </Dialog>
  );
}
