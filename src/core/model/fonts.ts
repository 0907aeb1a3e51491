/** The families that come with the program, offered first. */
export const FONTS = [
  'Inter', 'Montserrat', 'Archivo Black', 'Anton', 'Oswald', 'Bebas Neue', 'Playfair Display', 'Lora', 'JetBrains Mono',
  'Caveat', 'Dancing Script', 'Pacifico',
] as const;

/** Those of `FONTS` that have one weight, a heavy one. */
export const HEAVY_FONTS: ReadonlySet<string> = new Set(['Archivo Black', 'Anton', 'Bebas Neue']);

/** A file of the system's with one font, told apart from the others of its family as style sheets do. */
export interface FontFile {
  path: string;
  family: string;
  /** Such as "700", or "100 900" for all between. */
  weight: string;
  /** Such as "75%" of a condensed one. */
  stretch: string;
  style: 'normal' | 'italic';
}
