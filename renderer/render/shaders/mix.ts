import { faded } from '../../../src/core/catalogue/shaderText';
import { SHADER_PRELUDE } from './prelude';

/** Two pictures, the second one by `u_share`. */
export const MIX_SHADER = `${SHADER_PRELUDE}
uniform float u_share;
void main() {
  vec4 first = stageInput(), second = stageBInput();
  fragColor = finished(${faded('first', 'second', 'u_share')});
}
`;
