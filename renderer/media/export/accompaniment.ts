import type { ChannelBuffer } from '../../audio/types';
import type { SoundTrack } from './soundTrack';

/** Pieces by which the picture may be ahead: until the sound has caught up, the encoded picture stays in memory. */
const MOST_WAITING = 20;

/** Adds a film's sound to its file while the picture is made, so that both are written as they grow. */
export class Accompaniment {
  private readonly waiting: Promise<void>[] = [];
  private last: Promise<void> = Promise.resolve();

  constructor(private readonly track: SoundTrack, private readonly pieces: AsyncGenerator<ChannelBuffer>) {}

  /** Call when the picture of a piece is done. Resolves when the next may be made. */
  async follow(): Promise<void> {
    this.last = this.last.then(() => this.addPiece());
    // Its failure is met when it is its turn.
    this.last.catch(() => undefined);
    this.waiting.push(this.last);
    if (this.waiting.length > MOST_WAITING) await this.waiting.shift();
  }

  async finish(): Promise<void> {
    await this.last;
    await this.track.finish();
  }

  /** Frees everything, also after a failure. */
  dispose(): void {
    this.track.dispose();
    void this.pieces.return(undefined).catch(() => undefined);
  }

  private async addPiece(): Promise<void> {
    const { value } = await this.pieces.next();
    if (value) await this.track.add(value as ChannelBuffer);
  }
}
