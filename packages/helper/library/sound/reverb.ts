import { Mix, RATE } from './mix';

/** Lengths of the echo lines in seconds, without common factors. */
const LINES = [0.0297, 0.0371, 0.0411, 0.0437, 0.0533, 0.0617, 0.0683, 0.0797] as const;

/** The room around a mix: `seconds` until the sound has faded by 60 dB, `dark` from 0 (stone) to 1 (curtains). */
export function reverb(dry: Mix, seconds: number, dark = 0.4): Mix {
  const wet = new Mix(dry.seconds, dry.loops);
  const lines = LINES.map((delay) => ({
    echoes: new Float32Array(Math.round(delay * RATE)), at: 0, heard: 0, fade: 10 ** (-3 * delay / seconds),
  }));
  // A loop is heard twice: its second time begins with the end of the first.
  for (let round = dry.loops ? 0 : 1; round < 2; round++) {
    for (let i = 0; i < dry.length; i++) {
      let sum = 0;
      for (const line of lines) {
        const echo = line.echoes[line.at]! * line.fade;
        line.heard += (echo - line.heard) * (1 - dark);
        sum += line.heard;
      }
      let left = 0;
      let right = 0;
      for (const [index, line] of lines.entries()) {
        const input = index % 2 === 0 ? dry.left[i]! : dry.right[i]!;
        line.echoes[line.at] = input + line.heard - sum / 4;
        line.at = (line.at + 1) % line.echoes.length;
        if (index % 2 === 0) left += line.heard;
        else right += line.heard;
      }
      wet.left[i] = left / 2;
      wet.right[i] = right / 2;
    }
  }
  return wet;
}
