import { translateValue } from '../../../packages/app-core/i18n/translator';
import { defaultTextOf } from '../../model/simple/titles/simpleText';
import type { TextPreset } from '../../model/simple/titles/textPresets';
import { TEXT_DEFAULTS } from '../../model/simple/titles/textPresets';
import { fontStack } from '../../render/overlay/fonts';
import { classes, Tile } from '../../ui';

/** Pixels of a 1080-line frame for one of a tile that leaves its words this width. Narrower ones shrink them further. */
const SHRINK = 6;
const ROOM = 124;
const SMALLEST = 11;
/** As titles get it. */
const BOX = '#F2C94C';

/** A text style at work, on a picture of the film. */
export function StyleTile({ style }: { style: TextPreset }) {
  const { font, size, color, align, background } = { ...TEXT_DEFAULTS, ...style.props };
  const pixels = size / SHRINK;
  const type = {
    fontFamily: fontStack(font), color, backgroundColor: background ? BOX : undefined,
    fontSize: `max(${SMALLEST}px, min(${pixels}px, ${pixels / ROOM * 100}cqi))`,
  };
  return (
    <Tile name={translateValue(style.name)} className="is-style">
      <i className="library-picture" />
      <span className={classes('library-words', `is-${style.group}`)} style={{ textAlign: align }} aria-hidden>
        <span className={background ? undefined : 'is-bare'} style={type}>{defaultTextOf(style)}</span>
      </span>
    </Tile>
  );
}
