import { afterAll, expect, test } from 'vitest';
import { VIDEO_EFFECTS } from '../../src/core/catalogue/effectRegistry';
import { VIDEO_TRANSITIONS } from '../../src/core/catalogue/transitionRegistry';
import { buildEffectShader, buildTransitionShader } from './shaders/build';
import type { Picture } from './testing/shaderStage';
import { ShaderStage } from './testing/shaderStage';

const stage = new ShaderStage();
afterAll(() => stage.release());

function paint(width: number, height: number, color: (u: number, v: number) => number[]): Picture {
  const data = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) data.set(color((x + 0.5) / width, (y + 0.5) / height), (y * width + x) * 4);
  }
  return { width, height, data };
}
const picture = paint(64, 36, (u, v) => [30 + 200 * u, 220 - 190 * v, 60 + 120 * (u + v) / 2, 255]);

test('times', () => {
  const out: string[] = [];
  for (const e of VIDEO_EFFECTS) {
    const spec = buildEffectShader(e, undefined, 0);
    if (!spec) continue;
    const t0 = performance.now();
    try {
      const r = stage.draw(spec, picture, { time: 0.5 });
      let worst = 0;
      r.data.forEach((v, i) => { worst = Math.max(worst, Math.abs(v - picture.data[i]!)); });
      out.push(`${e.id} ${Math.round(performance.now() - t0)} ms, ${worst}`);
    } catch (error) { out.push(`${e.id} FAILS ${String(error)}`); }
  }
  for (const e of VIDEO_TRANSITIONS) {
    const t0 = performance.now();
    try {
      const r = [0, 1].map((p) => {
        const spec = buildTransitionShader(e, undefined, p, 0)!;
        const r = stage.draw(spec, picture, { second: other });
        const want = p ? other : picture;
        let worst = 0; let count = 0;
        r.data.forEach((v, i) => { const d = Math.abs(v - want.data[i]!); worst = Math.max(worst, d); if (d > 2) count++; });
        return `${worst} (${count})`;
      });
      out.push(`${e.id} ${Math.round(performance.now() - t0)} ms, ${r.join(' ')}`);
    } catch (error) { out.push(`${e.id} FAILS ${String(error)}`); }
  }
  console.log(out.join('\n'));
  expect(1).toBe(1);
});
const other = paint(64, 36, (u, v) => [240 - 200 * v, 40 + 100 * u, 200 - 90 * u, 255]);
