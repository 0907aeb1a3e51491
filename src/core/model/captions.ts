import { t } from '../../../packages/app-core/i18n/translator';
import { newId } from './ids';

export interface CaptionWord {
  /** Frames of the sequence. */
  start: number;
  duration: number;
  text: string;
}

export interface CaptionCue {
  id: string;
  start: number;
  duration: number;
  text: string;
  speaker?: string;
  align?: 'left' | 'center' | 'right';
  /** Fractions of the frame. */
  x?: number;
  y?: number;
  styleId?: string;
  words?: CaptionWord[];
}

export interface CaptionTrack {
  id: string;
  name: string;
  format: string;
  stream: string;
  language: string;
  /** In order of their starts. */
  cues: CaptionCue[];
  locked: boolean;
  hidden: boolean;
  maxLineLength: number;
  minDurationSeconds: number;
  gapFrames: number;
  lines: number;
  styleId?: string;
}

/** A look for captions, shared through the project. Sizes are pixels of a 1080-line frame. */
export interface CaptionStyle {
  id: string;
  name: string;
  fontFamily: string;
  fontSize: number;
  fontStyle: string;
  color: string;
  edgeStyle: 'none' | 'drop-shadow' | 'raised' | 'depressed' | 'uniform';
  edgeColor: string;
  edgeWidth: number;
  backgroundColor: string;
  backgroundOpacity: number;
  align: 'left' | 'center' | 'right';
  verticalAlign: 'top' | 'middle' | 'bottom';
  safeMarginPercent: number;
}

export function createCaptionStyle(name = t('Default')): CaptionStyle {
  return {
    id: newId('cstyle'),
    name,
    fontFamily: 'Inter',
    fontSize: 42,
    fontStyle: 'Regular',
    color: '#ffffff',
    edgeStyle: 'drop-shadow',
    edgeColor: '#000000',
    edgeWidth: 2,
    backgroundColor: '#000000',
    backgroundOpacity: 0.55,
    align: 'center',
    verticalAlign: 'bottom',
    safeMarginPercent: 10,
  };
}
