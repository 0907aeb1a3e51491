import { markMessage } from '../../../../packages/app-core/i18n/translator';

export interface StickerDef {
  id: string;
  /** English; translated where it is shown. */
  name: string;
  /** An outline in a box of 100 × 100. */
  path?: string;
  shape?: 'ellipse' | 'rectangle';
  color: string;
  /** Drawn as a line, without a fill. */
  outline?: boolean;
  /** Width over height; 1 when absent. */
  aspect?: number;
  /** Percent; 100 when absent. */
  opacity?: number;
}

/** Ten points, in turn on a large and on a small circle. */
const STAR_PATH = `${Array.from({ length: 10 }, (_, k) => {
  const angle = ((k * 36 - 90) * Math.PI) / 180;
  const radius = k % 2 === 0 ? 46 : 20;
  return `${k === 0 ? 'M' : ' L'}${(50 + radius * Math.cos(angle)).toFixed(1)} ${(52 + radius * Math.sin(angle)).toFixed(1)}`;
}).join('')} Z`;

export const STICKERS: readonly StickerDef[] = [
  { id: 'arrow', name: markMessage('Arrow'), path: 'M10 42 L62 42 L62 22 L92 50 L62 78 L62 58 L10 58 Z', color: '#F2C94C' },
  { id: 'star', name: markMessage('Star'), path: STAR_PATH, color: '#F2C94C' },
  {
    id: 'heart',
    name: markMessage('Heart'),
    path: 'M50 88 C20 66 6 50 6 32 C6 18 17 8 30 8 C40 8 47 14 50 22 C53 14 60 8 70 8 C83 8 94 18 94 32 C94 50 80 66 50 88 Z',
    color: '#FF6B5B',
  },
  {
    id: 'bubble',
    name: markMessage('Speech bubble'),
    path: 'M10 14 Q10 6 18 6 L82 6 Q90 6 90 14 L90 56 Q90 64 82 64 L42 64 L24 84 L28 64 L18 64 Q10 64 10 56 Z',
    color: '#FFFFFF',
  },
  { id: 'circle', name: markMessage('Circle'), shape: 'ellipse', color: '#FF6B5B', outline: true },
  { id: 'frame', name: markMessage('Frame'), shape: 'rectangle', color: '#FFFFFF', outline: true, aspect: 1.6 },
  { id: 'check', name: markMessage('Check mark'), path: 'M12 52 L38 78 L90 22 L80 14 L38 60 L22 42 Z', color: '#4CC38A' },
  {
    id: 'sparkle',
    name: markMessage('Sparkle'),
    path: 'M50 4 Q56 44 96 50 Q56 56 50 96 Q44 56 4 50 Q44 44 50 4 Z',
    color: '#FFFFFF',
  },
  {
    id: 'swoosh',
    name: markMessage('Underline'),
    path: 'M6 70 Q50 40 94 62 L94 70 Q50 52 6 80 Z',
    color: '#F2C94C',
    aspect: 3,
  },
  {
    id: 'pin',
    name: markMessage('Location pin'),
    path: 'M50 96 C30 66 18 52 18 36 C18 18 32 6 50 6 C68 6 82 18 82 36 C82 52 70 66 50 96 Z '
      + 'M50 24 C43 24 38 29 38 36 C38 43 43 48 50 48 C57 48 62 43 62 36 C62 29 57 24 50 24 Z',
    color: '#FF6B5B',
  },
  { id: 'bolt', name: markMessage('Lightning'), path: 'M58 4 L18 56 L46 56 L38 96 L82 40 L54 40 L62 4 Z', color: '#F2C94C' },
  { id: 'highlight', name: markMessage('Highlight bar'), shape: 'rectangle', color: '#F2C94C', aspect: 5, opacity: 70 },
];
