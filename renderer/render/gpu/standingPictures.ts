import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import type { FrameShape } from '../../model/frameGraph/placement';
import type { Painter, Pass, Picture } from './painter';

/** Draws for which a picture stays that none of them shows: several monitors may take turns. */
const PATIENCE = 4;

interface Entry {
  of: DecodedFrame;
  look: string;
  picture: Picture;
  usedIn: number;
}

/** What is drawn of photos before something moves them, kept for as long as frames show it. */
export class StandingPictures {
  private entries: Entry[] = [];
  private draw = 0;

  constructor(private readonly painter: Painter) {}

  /** The result of a pass that draws a decoded picture. `look`: all that it depends on besides that. */
  drawn(of: DecodedFrame, look: string, pass: () => Pass, frame: FrameShape): Picture {
    const { painter } = this;
    let entry = this.entries.find((other) => other.of === of && other.look === look);
    if (!entry) {
      const picture = painter.drawn(pass(), frame);
      painter.pool.keep(picture.target!);
      this.entries.push(entry = { of, look, picture, usedIn: 0 });
    }
    entry.usedIn = this.draw;
    return entry.picture;
  }

  /** Call once all of a frame is drawn. */
  endFrame(): void {
    this.draw += 1;
    const isWanted = ({ usedIn }: Entry) => usedIn >= this.draw - PATIENCE;
    for (const { picture } of this.entries.filter((entry) => !isWanted(entry))) this.painter.pool.takeBack(picture.target!);
    this.entries = this.entries.filter(isWanted);
  }
}
