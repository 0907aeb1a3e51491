import { escapeXml } from '../text/xml';
import type { CubeLut } from './cubeLut';
import { formatCubeLut, parseCubeLut } from './cubeLut';
import type { Rgb } from './looks';

/** The values of an ASC colour decision list. */
export interface ColorDecision {
  slope: Rgb;
  offset: Rgb;
  power: Rgb;
  saturation: number;
}

export const neutralColorDecision = (): ColorDecision =>
  ({ slope: [1, 1, 1], offset: [0, 0, 0], power: [1, 1, 1], saturation: 1 });

/** The XML text of a look file: a colour decision, and a colour table when one is given. */
export function formatLookFile(description: string, decision: ColorDecision, lut?: CubeLut): string {
  // Inside a character-data section only its own end needs breaking up.
  const table = lut ? `  <Lut><![CDATA[\n${formatCubeLut(lut).replaceAll(']]>', ']]]]><![CDATA[>')}]]></Lut>\n` : '';
  return `<?xml version="1.0" encoding="UTF-8"?>
<CorvelLook version="1">
  <Description>${escapeXml(description)}</Description>
  <ColorDecisionList xmlns="urn:ASC:CDL:v1.2">
    <ColorDecision>
      <ColorCorrection id="${escapeXml(description.replace(/\s+/g, '_'))}">
        <SOPNode>
          <Slope>${decision.slope.join(' ')}</Slope>
          <Offset>${decision.offset.join(' ')}</Offset>
          <Power>${decision.power.join(' ')}</Power>
        </SOPNode>
        <SatNode>
          <Saturation>${decision.saturation}</Saturation>
        </SatNode>
      </ColorCorrection>
    </ColorDecision>
  </ColorDecisionList>
${table}</CorvelLook>
`;
}

/** Bytes. Tables of 160 points per axis have fewer; what is larger is something else, such as a film, and would take all memory as text. */
export const LARGEST_LOOK_FILE = 128 * 2 ** 20;

/** The colour table of a `.cube` file or of a look file that holds one. */
export function readLookTable(text: string): CubeLut {
  const sections = [...text.matchAll(/<!\[CDATA\[([\s\S]*?)\]\]>/g)].map((section) => section[1]);
  return parseCubeLut(sections.length > 0 ? sections.join('') : text);
}
