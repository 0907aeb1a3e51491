import { translateValue } from '../../../packages/app-core/i18n/translator';
import type { StickerDef } from '../../model/simple/titles/stickers';
import { Tile } from '../../ui';

const SIZE = 56;
/** Of an outline, in a box of 100 × 100. */
const LINE = 8;

function Outline({ path, shape, aspect = 1 }: StickerDef) {
  if (path) return <path d={path} fillRule="evenodd" />;
  if (shape === 'ellipse') return <circle cx={50} cy={50} r={40} />;
  return <rect x={10} width={80} y={50 - 40 / aspect} height={80 / aspect} />;
}

export function StickerTile({ sticker }: { sticker: StickerDef }) {
  const { name, color, outline, opacity = 100 } = sticker;
  const paint = outline ? { fill: 'none', stroke: color, strokeWidth: LINE } : { fill: color };
  return (
    <Tile name={translateValue(name)} className="is-sticker">
      <svg width={SIZE} height={SIZE} viewBox="0 0 100 100" opacity={opacity / 100} {...paint} aria-hidden><Outline {...sticker} /></svg>
    </Tile>
  );
}
