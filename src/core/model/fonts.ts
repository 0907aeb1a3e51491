/** The families that come with the program, offered first. */
export const FONTS = [
  'Inter', 'Montserrat', 'Archivo Black', 'Anton', 'Oswald', 'Bebas Neue', 'Playfair Display', 'Lora', 'JetBrains Mono',
  'Caveat', 'Dancing Script', 'Pacifico',
] as const;
