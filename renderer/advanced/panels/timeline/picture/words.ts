/** Behind the dots stands a mark that isn't seen: so they end Arabic and Hebrew words, too, and don't stand before them. */
const DOTS = '…\u200F';

/** Writes texts into boxes. Those that don't fit end in an ellipsis. */
export class Words {
  /** Pixels of single letters, so that cutting a text measures nothing anew. */
  private readonly letters = new Map<string, number>();
  private readonly texts = new Map<string, number>();

  constructor(private readonly context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D) {}

  /** To be called when the font changes. */
  forget(): void {
    this.letters.clear();
    this.texts.clear();
  }

  width(text: string): number {
    return this.measured(this.texts, text);
  }

  /** As much of the text as there is room for, in pixels; nothing where not even a letter fits. */
  cut(text: string, room: number): string {
    if (this.width(text) <= room) return text;
    let left = room - this.measured(this.letters, DOTS);
    let kept = '';
    for (const letter of text) {
      left -= this.measured(this.letters, letter);
      if (left < 0) break;
      kept += letter;
    }
    return kept && kept.trimEnd() + DOTS;
  }

  private measured(known: Map<string, number>, text: string): number {
    const width = known.get(text) ?? this.context.measureText(text).width;
    known.set(text, width);
    return width;
  }
}
