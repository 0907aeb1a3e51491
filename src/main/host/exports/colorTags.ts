import type { WorkingColorSpace } from '../../../core/model/sequence';

interface ColorTags {
  matrix: string;
  primaries: string;
  transfer: string;
}

/** As FFmpeg names them. */
export const COLOR_TAGS: Readonly<Record<WorkingColorSpace, ColorTags>> = {
  rec709: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709' },
  rec601: { matrix: 'smpte170m', primaries: 'smpte170m', transfer: 'smpte170m' },
  rec2020: { matrix: 'bt2020nc', primaries: 'bt2020', transfer: 'bt2020-10' },
  linear: { matrix: 'bt709', primaries: 'bt709', transfer: 'linear' },
};

// A stored project may name any other.
const tagsOf = (space: string): ColorTags => (COLOR_TAGS as Readonly<Record<string, ColorTags>>)[space] ?? COLOR_TAGS.rec709;

export function buildColorArgs(space: string = 'rec709'): string[] {
  const { matrix, primaries, transfer } = tagsOf(space);
  return ['-colorspace', matrix, '-color_primaries', primaries, '-color_trc', transfer];
}

/** Says of pictures what they are, for the filters behind it: they convert by BT.601 what says nothing. */
export function colorFilter(space: string = 'rec709'): string {
  const { matrix, primaries, transfer } = tagsOf(space);
  return `setparams=colorspace=${matrix}:color_primaries=${primaries}:color_trc=${transfer}`;
}
