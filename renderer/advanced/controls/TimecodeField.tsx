import type { Rational } from '../../../src/core/time/rational';
import { nominalFps } from '../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../src/core/time/timecode';
import { formatFramesAs, MOST_FRAMES, parseFramesAs } from '../../../src/core/time/timecode';
import type { NumberFieldProps } from '../../ui';
import { NumberField } from '../../ui';

export interface TimecodeFieldProps extends Pick<NumberFieldProps, 'label' | 'value' | 'onPreview' | 'onCommit' | 'max' | 'width' | 'disabled'> {
  /** Frames per second. */
  rate: Rational;
  format?: TimeDisplayFormat;
}

/** A number of frames, shown and typed as a time, or with a sign as how much more or less. Never below 0, nor longer than any film. */
export function TimecodeField({ rate, format = 'timecode-nondrop', max = MOST_FRAMES, width, onPreview, onCommit, ...field }: TimecodeFieldProps) {
  // Fast cameras count more than a hundred frames a second.
  const usualWidth = nominalFps(rate) > 100 ? 100 : 92;
  const read = (text: string) => {
    if (!/\d/.test(text)) return null;
    const from = /^\s*[+\-−]/.test(text) ? field.value : 0;
    try {
      return from + parseFramesAs(text.replace(/^\s*\+/, ''), rate, format);
    } catch {
      return null;
    }
  };
  return (
    <span className="timecode">
      <NumberField
        {...field} min={0} max={max} width={width ?? usualWidth} format={(frames) => formatFramesAs(Math.round(frames), rate, format)} read={read}
        onPreview={onPreview && ((frames) => onPreview(frames === null ? null : Math.round(frames)))}
        onCommit={(frames) => onCommit(Math.round(frames))}
      />
    </span>
  );
}
