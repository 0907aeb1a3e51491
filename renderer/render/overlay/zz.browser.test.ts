/*
 * Loads the fonts and logs how long that took, which faces are not loaded, and a table of average
 * character widths for each listed family. It asserts nothing, so it fails only when something
 * throws.
 */
import { test } from 'vitest';
import { loadFonts, fontStack } from './fonts';
test('x', async () => {
  const t0 = performance.now();
  await loadFonts();
  console.log('load', performance.now() - t0, document.fonts.size, [...document.fonts].filter(f => f.status !== 'loaded').map(f => f.family + f.status));
  const c = new OffscreenCanvas(10, 10).getContext('2d')!;
  const eng = 'etaoinshrdlcumwfgypbvk'; const freq = [12.7,9.1,8.2,7.5,7,6.7,6.3,6.1,6,4.3,4,2.8,2.8,2.4,2.4,2.2,2,2,1.9,1.5,1,0.8];
  const rows: string[] = [];
  for (const f of ['Inter', 'Montserrat', 'Archivo Black', 'Anton', 'Oswald', 'Bebas Neue', 'Playfair Display', 'Lora', 'JetBrains Mono', 'Caveat', 'Dancing Script', 'Pacifico']) {
    // Measured at 100 pixels and divided by 100, so widths are in ems.
    const w = (s: string, weight = 400) => { c.font = `${weight} 100px ${fontStack(f)}`; return c.measureText(s).width / 100; };
    // Weights pair with letters by position, so both lists must keep the same order and length.
    const avg = (l: string, weight = 400) => { let s = 0, t = 0; [...l].forEach((ch, i) => { s += w(ch, weight) * freq[i]!; t += freq[i]!; }); return s / t; };
    rows.push([f, avg(eng).toFixed(3), avg(eng.toUpperCase()).toFixed(3), (w('0123456789') / 10).toFixed(3), w(' ').toFixed(3), 'bold', avg(eng, 700).toFixed(3), 'cyr', (w('абвгдежзийклмнопрстуфхцчшщъыьэюя')/32).toFixed(3), 'gr', (w('αβγδεζηθικλμνξοπρστυφχψω')/24).toFixed(3)].join(' '));
  }
  console.log(rows.join('\n'));
});
