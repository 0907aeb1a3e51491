/*
 * Draws the sample project's pictures as SVG text, each scene being a function of the time in
 * seconds. A scene joins gradient definitions, backdrop and moving parts into one string, and what
 * comes later in it covers what came before, so the order of the parts is the order of depth.
 * Movement comes from the time alone and scatter from fixed pseudo-random numbers, so scattered
 * things keep their places from one picture to the next. The list at the end gives each scene a
 * file name and, for films, a length.
 */
import { markMessage } from '../../../app-core/i18n/translator';
import { cloud, downward, fill, glow, ground, HEIGHT, repeat, ridge, scattered, svg, WIDTH } from './drawing';

/** A picture at a time in seconds: definitions first, then what is seen, from the back to the front. */
export type Scene = (time: number) => string;

const defs = (...definitions: readonly string[]) => `<defs>${definitions.join('')}</defs>`;

/** Water that moves in rows, nearer ones larger and faster. */
function sea(time: number, horizon: number, colors: readonly string[], opacity = 0.75): string {
  // Each row is filled down to the bottom edge and the next one is laid over it. The first is
  // opaque, so that the sky and a low sun do not shine through; the others let some of the row
  // behind be seen.
  return colors.map((color, row) => {
    const depth = row / colors.length;
    // The power packs rows together near the horizon. With horizon 640 and six colours, row 3 has
    // depth 0.5 and starts at 640 + 440 * 0.354, about 796.
    const top = horizon + (HEIGHT - horizon) * depth ** 1.5;
    const length = 60 + 150 * depth;
    // The two waves run in opposite directions, so the surface changes its shape instead of
    // sliding along as a whole.
    const line = (x: number) => top + (3 + 13 * depth) * (Math.sin(x / length + time * (0.7 + depth) + row * 2) + 0.5 * Math.sin(x / length * 1.7 - time * 0.8 + row));
    return `<g fill-opacity="${row === 0 ? 1 : opacity}">${ground(line, color)}</g>`;
  }).join('');
}

/** Sparks of light on water below a sun or moon. */
function glitter(time: number, middle: number, horizon: number, color: string): string {
  return repeat(90, (index) => {
    const depth = scattered(index) ** 1.4;
    const y = horizon + 8 + depth * (HEIGHT - horizon - 60);
    const x = middle + (scattered(index, 1) - 0.5) * (110 + 620 * depth) + 14 * Math.sin(time * 1.3 + index);
    const light = Math.max(0, Math.sin(time * (1.6 + scattered(index, 2)) + index * 1.9));
    return svg`<ellipse cx="${x}" cy="${y}" rx="${12 + 46 * depth}" ry="${1.5 + 4 * depth}" fill="${color}" fill-opacity="${light * 0.7}"/>`;
  });
}

const birds = (time: number, x: number, y: number, color: string) => repeat(5, (index) => {
  const flap = 10 * Math.sin(time * 7 + index * 1.4);
  // Bird 2 flies in front and highest: the five stand at 0, 80, 160, 42 and 122 across and at 48,
  // 24, 0, 24 and 48 down, which makes a slanting wedge. The flock moves 46 to the right each
  // second.
  const at = [x + time * 46 + (index % 3) * 66 + index * 14, y + Math.abs(index - 2) * 24 + 6 * Math.sin(time + index)] as const;
  return svg`<path d="M${at[0] - 22} ${at[1] - flap} Q${at[0] - 9} ${at[1] - 7} ${at[0]} ${at[1]} Q${at[0] + 9} ${at[1] - 7} ${at[0] + 22} ${at[1] - flap}" fill="none" stroke="${color}" stroke-width="4" stroke-linecap="round"/>`;
});

const sunrise: Scene = (time) => {
  // Rises from 600 to 440 in 5 seconds. The sea is drawn later and starts near 640, so it hides
  // the lower edge of the disc, 74 in radius, for about the first second.
  const sun = 600 - time * 32;
  return defs(downward('sky', [[0, '#2c4a86'], [0.35, '#a1688f'], [0.6, '#f59a6b'], [1, '#ffd79a']]), glow('sun', '#fff3cf'), glow('halo', '#ffc98a', 0.7))
    + fill('url(#sky)')
    + svg`<circle cx="1120" cy="${sun}" r="620" fill="url(#halo)"/><circle cx="1120" cy="${sun}" r="210" fill="url(#sun)"/><circle cx="1120" cy="${sun}" r="74" fill="#fffbe9"/>`
    + repeat(6, (index) => cloud(140 + index * 360 + time * (8 + index * 2), 150 + 90 * scattered(index), 130 + 70 * scattered(index, 1), '#ffd9c2', 0.35))
    + sea(time, 640, ['#7d6c8f', '#5d6590', '#43608d', '#30557f', '#22466c', '#183654'])
    + glitter(time, 1120, 640, '#ffe9bd')
    + birds(time, 420, 300, '#33406b');
};

const sailing: Scene = (time) => {
  const x = 560 + time * 70;
  // The hull reaches 70 below this point, to about 812, and the second sea from 790 on is drawn
  // over it, so the boat sits in the water rather than on it. That sea gets a time 5 seconds ahead
  // to move differently from the one behind.
  const y = 742 + 9 * Math.sin(time * 1.5);
  const boat = svg`<g transform="translate(${x} ${y}) rotate(${3.2 * Math.sin(time * 1.2)})">`
    + '<path d="M10 -420 L10 -40 L-190 -40 Q-60 -190 10 -420Z" fill="#fdfaf2"/><path d="M28 -380 L28 -40 L176 -40 Q120 -210 28 -380Z" fill="#f2674a"/>'
    + '<path d="M14 -440 L24 -440 L24 0 L14 0Z" fill="#7a5236"/><path d="M-230 -18 L250 -18 Q214 66 150 70 L-150 70 Q-206 52 -230 -18Z" fill="#2f4468"/><path d="M-226 -4 L243 -4 L236 12 L-220 12Z" fill="#fdfaf2"/></g>';
  return defs(downward('sky', [[0, '#3f93d8'], [0.7, '#a9dcf3'], [1, '#e4f6fa']]), glow('sun', '#fffbe0', 0.9))
    + fill('url(#sky)')
    + '<circle cx="1560" cy="190" r="420" fill="url(#sun)"/><circle cx="1560" cy="190" r="62" fill="#fffdf0"/>'
    + repeat(5, (index) => cloud(120 + index * 430 + time * (12 + 4 * index), 170 + 150 * scattered(index, 3), 150 + 80 * scattered(index, 4)))
    + ground(ridge(640, 70, 420, 0.1, 2), '#7fb3a8') + ground(ridge(664, 46, 300, 0.05, 5), '#5c9c8a')
    + sea(time, 668, ['#3fa0bd', '#2f8fb3', '#257da5'])
    + boat
    + sea(time + 5, 790, ['#1f7099', '#19608a', '#134f77'], 0.85)
    + birds(time, 980, 330, '#49627d');
};

/** A friend who waves, close enough to be told from the beach behind. */
const friend: Scene = (time) => {
  const wave = 4 + 10 * Math.sin(time * 6);
  const nod = 6 * Math.sin(time * 1.8);
  // Closed for the last 0.14 seconds of every 2.6: four pictures at 30 a second. The eye is
  // flattened about its own middle, because its group is moved before it is scaled.
  const blink = time % 2.6 > 2.46 ? 0.12 : 1;
  const eye = (x: number) => svg`<g transform="translate(${x} 452) scale(1 ${blink})"><ellipse rx="23" ry="14" fill="#fff"/><circle r="11" fill="#4a2f1c"/><circle cx="4" cy="-4" r="3" fill="#fff"/></g>`;
  // The beach is two shapes with the same curve: a pale one that moves up and down with time, and
  // sand 22 lower that stays still. What shows between them is the edge of foam, from 14 to 30
  // wide.
  return defs(
    downward('sky', [[0, '#58b4e6'], [1, '#dff4f7']]), downward('sand', [[0, '#f2dcae'], [1, '#dcb980']]), downward('shirt', [[0, '#e4573d'], [1, '#b53c2b']]),
    '<radialGradient id="skin" cx=".42" cy=".35"><stop offset="0" stop-color="#f3c6a2"/><stop offset="1" stop-color="#cf9068"/></radialGradient>',
  ) + fill('url(#sky)')
    + repeat(4, (index) => cloud(160 + index * 520 + time * 10, 150 + 90 * scattered(index, 6), 150, '#fff', 0.8))
    + sea(time, 560, ['#49b3c9', '#3a9fbd', '#2f8db0'])
    + ground((x) => 770 + 16 * Math.sin(x / 260 + 1) + 8 * Math.sin(time * 0.9), '#f7efda') + ground((x) => 792 + 16 * Math.sin(x / 260 + 1), 'url(#sand)')
    + svg`<g transform="translate(${960 + nod} 0)">`
    + svg`<g transform="rotate(${wave} 320 900)"><path d="M320 900 L330 640" stroke="#d79a72" stroke-width="96" stroke-linecap="round"/>`
    + '<ellipse cx="332" cy="575" rx="72" ry="78" fill="url(#skin)"/>'
    + svg`${repeat(4, (finger) => svg`<path d="M${292 + finger * 26} 540 L${282 + finger * 33} 462" stroke="#dba47c" stroke-width="31" stroke-linecap="round"/>`)}<path d="M180 860 L318 930 L324 800" stroke="#c84735" stroke-width="140" stroke-linecap="round" stroke-linejoin="round" fill="none"/></g>`
    + '<path d="M-400 1100 Q-380 820 -150 748 L-70 700 L70 700 L150 748 Q380 820 400 1100Z" fill="url(#shirt)"/>'
    + '<path d="M-64 600 L64 600 L72 726 Q0 786 -72 726Z" fill="#c68a62"/><ellipse cx="0" cy="460" rx="142" ry="186" fill="url(#skin)"/>'
    + '<path d="M-150 470 Q-176 236 0 232 Q176 236 150 470 Q132 356 60 338 Q-60 372 -112 346 Q-140 392 -150 470Z" fill="#4b2e1d"/>'
    + eye(-54) + eye(54)
    + '<path d="M-84 418 Q-56 400 -28 416 M28 416 Q56 400 84 418" stroke="#4b2e1d" stroke-width="9" fill="none" stroke-linecap="round"/><path d="M2 466 Q-18 520 8 524" stroke="#b07450" stroke-width="7" fill="none" stroke-linecap="round"/>'
    + '<path d="M-54 560 Q0 626 54 560 Q0 578 -54 560Z" fill="#fff" stroke="#a4443c" stroke-width="7" stroke-linejoin="round"/></g>';
};

/**
 * Drawn around the middle of the envelope, so x and y place that point and size scales basket and
 * strokes along with it. The first colour fills the envelope, the second the stripe down its
 * middle.
 */
const balloon = (x: number, y: number, size: number, colors: readonly [string, string]) =>
  svg`<g transform="translate(${x} ${y}) scale(${size})"><path d="M0 -150 C110 -150 150 -70 132 0 C112 66 44 104 26 142 L-26 142 C-44 104 -112 66 -132 0 C-150 -70 -110 -150 0 -150Z" fill="${colors[0]}"/>`
  + svg`<path d="M0 -150 C46 -150 62 -70 56 0 C48 66 20 104 12 142 L-12 142 C-20 104 -48 66 -56 0 C-62 -70 -46 -150 0 -150Z" fill="${colors[1]}"/><path d="M-26 142 L-17 182 M26 142 L17 182" stroke="#6b4a35" stroke-width="3"/><rect x="-19" y="180" width="38" height="28" rx="6" fill="#8a5c3c"/>`
  + '<path d="M-100 -70 Q-80 -128 -20 -138" stroke="#fff" stroke-opacity=".35" stroke-width="14" fill="none" stroke-linecap="round"/></g>';

/**
 * Hills and balloons alternate from far to near: the two small balloons are drawn before the
 * nearer hills and the large one before the last. Nearer means faster too: the large one climbs 22
 * a second, the others 12 and 9.
 */
const balloons: Scene = (time) => defs(downward('sky', [[0, '#6fa8dc'], [0.6, '#f7d9c4'], [1, '#ffeed6']]), glow('sun', '#fff4d6', 0.9))
  + fill('url(#sky)') + '<circle cx="380" cy="560" r="520" fill="url(#sun)"/>'
  + ground(ridge(740, 90, 520, 0.15, 1), '#c3b7cf') + ground(ridge(800, 80, 430, 0.1, 3), '#9fb3a6')
  + balloon(1500 + 9 * time, 330 - 12 * time, 0.62, ['#3d7fb8', '#f6f1e3']) + balloon(760 - 6 * time, 300 - 9 * time, 0.45, ['#7b5ea7', '#f5c04f'])
  + ground(ridge(880, 70, 380, 0.05, 6), '#7da377')
  + balloon(1080 + 12 * time, 470 - 22 * time, 1.35, ['#e8563f', '#ffd166'])
  + ground(ridge(980, 60, 460, 0, 8), '#56845a')
  + repeat(26, (index) => {
    const x = scattered(index, 9) * WIDTH;
    // Repeats the numbers of the last ridge drawn above, so that the trees stand on that hill, 20
    // to 80 below its line. Change both together.
    const y = ridge(980, 60, 460, 0, 8)(x) + 20 + 60 * scattered(index, 8);
    return svg`<path d="M${x} ${y} l-17 0 l17 -62 l17 62Z" fill="#3f6b48"/>`;
  });

const lake: Scene = (time) => {
  // Level, height, length, colour and row for each range, farthest first. They move left at 5, 14
  // and 23 a second and the trees at 38, as seen from a moving place.
  const layers = [[520, 300, 560, '#b9c9de', 4], [590, 230, 430, '#8fa8c4', 9], [640, 150, 330, '#5f7f9c', 2]] as const;
  // Widened by a tenth to 2112, so that the nearest range, moved by 115 after 5 seconds, still
  // covers the right edge.
  const mountains = layers.map(([level, height, length, color, row], depth) =>
    svg`<g transform="translate(${-time * (5 + 9 * depth)} 0) scale(1.1 1)">${ground(ridge(level, height, length, 0.85, row), color, 16)}</g>`).join('');
  const trees = repeat(60, (index) => {
    const x = index * 36 - time * 38 + 10 * scattered(index);
    const tall = 70 + 70 * scattered(index, 5);
    return svg`<path d="M${x - tall * 0.26} 690 L${x} ${690 - tall} L${x + tall * 0.26} 690Z" fill="#27453f"/>`;
  });
  // Used twice: upright, and mirrored from y to 1380 - y, which leaves the waterline at 690 in
  // place and moves 500 to 880. The ranges are filled down to the bottom edge, so without the clip
  // the mirrored ones would also cover part of the picture above the water.
  const shore = `${mountains}${trees}`;
  return defs(downward('sky', [[0, '#5b8fc4'], [1, '#f6e3d0']]), downward('water', [[0, '#6f93ad'], [1, '#1f3d52']]),
    `<clipPath id="below"><rect y="690" width="${WIDTH}" height="${HEIGHT - 690}"/></clipPath>`)
    + fill('url(#sky)') + repeat(4, (index) => cloud(260 + index * 500 - time * 14, 180 + 80 * scattered(index, 2), 160, '#fff', 0.7))
    + shore
    + `<g clip-path="url(#below)">${fill('#cfdbe2')}<g transform="translate(0 1380) scale(1 -1)">${shore}</g>${fill('url(#water)').replace('/>', ' fill-opacity=".5"/>')}</g>`
    + repeat(26, (index) => {
      const y = 702 + 360 * (index / 26) ** 1.3;
      return svg`<rect x="${WIDTH * (scattered(index) - 0.3) + 30 * Math.sin(time + index)}" y="${y}" width="${500 + 700 * scattered(index, 1)}" height="${1 + index / 7}" fill="#e9f1f4" fill-opacity="${0.1 + 0.1 * Math.sin(time * 1.2 + index)}"/>`;
    })
    + birds(time, 300, 260, '#3f5470');
};

const night: Scene = (time) => {
  // Stays between 0.64 and 1. Two speeds that do not match keep the fire from pulsing evenly, and
  // glow and tent share the value so that they brighten together.
  const flicker = 0.82 + 0.1 * Math.sin(time * 11) + 0.08 * Math.sin(time * 17 + 1);
  // Runs from 0 to 1 between 1.6 and 2.5 seconds, and the shooting star is drawn only then. At
  // 2.05 it is 0.5: the star is at 730, 215 and at its brightest, since sin(pi / 2) is 1.
  const falling = (time - 1.6) / 0.9;
  const flame = (size: number, color: string, speed: number) =>
    svg`<path d="M${-30 * size} 0 Q${-38 * size} ${-60 * size} ${10 * Math.sin(time * speed)} ${-(128 + 14 * Math.sin(time * speed * 1.3)) * size} Q${38 * size} ${-56 * size} ${30 * size} 0Z" fill="${color}"/>`;
  return defs(downward('sky', [[0, '#0b1538'], [0.6, '#27356e'], [1, '#6a5a8c']]), glow('fire', '#ffb04f', 0.85), glow('moon', '#dfe8ff', 0.5), downward('tent', [[0, '#ffd489'], [1, '#e0833a']]))
    + fill('url(#sky)')
    + repeat(230, (index) => svg`<circle cx="${scattered(index) * WIDTH}" cy="${scattered(index, 1) ** 1.3 * 700}" r="${0.8 + 2 * scattered(index, 2) ** 3}" fill="#fff" fill-opacity="${0.45 + 0.4 * Math.sin(time * (1 + 2 * scattered(index, 3)) + index)}"/>`)
    + '<circle cx="1540" cy="210" r="260" fill="url(#moon)"/><circle cx="1540" cy="210" r="58" fill="#f3f5ff"/><circle cx="1518" cy="198" r="50" fill="#27356e" fill-opacity=".92"/>'
    + (falling > 0 && falling < 1 ? svg`<path d="M${420 + 620 * falling} ${120 + 190 * falling} l-150 -46" stroke="#fff" stroke-width="4" stroke-linecap="round" stroke-opacity="${Math.sin(Math.PI * falling)}"/>` : '')
    + ground(ridge(760, 170, 520, 0.8, 3), '#1c2550', 16) + ground(ridge(850, 50, 500, 0.05, 1), '#141b38')
    + svg`<circle cx="1130" cy="900" r="${560 * flicker}" fill="url(#fire)"/>`
    + svg`<g fill-opacity="${0.85 + 0.15 * flicker}"><path d="M520 930 L740 610 L960 930Z" fill="url(#tent)"/></g><path d="M740 610 L700 930 L790 930Z" fill="#7c3f1f"/><path d="M740 600 L500 944 M740 600 L980 944" stroke="#5a2f1a" stroke-width="8" stroke-linecap="round"/>`
    + `<g transform="translate(1150 960)">${flame(1, '#f26b2c', 9)}${flame(0.7, '#ffb13d', 12)}${flame(0.38, '#fff0b0', 15)}<path d="M-74 14 L74 -8 M-74 -8 L74 14" stroke="#4b2c1b" stroke-width="20" stroke-linecap="round"/></g>`
    + repeat(14, (index) => {
      // A spark lives 1 / 0.55, about 1.8 seconds, and starts at its own point in that life. Size
      // and opacity reach 0 as age nears 1, so the jump back down to the fire is not seen.
      const age = (time * 0.55 + scattered(index)) % 1;
      return svg`<circle cx="${1150 + 60 * Math.sin(index * 2 + age * 5)}" cy="${900 - 330 * age}" r="${3.4 * (1 - age)}" fill="#ffce73" fill-opacity="${1 - age}"/>`;
    });
};

const huts: Scene = () => {
  // One hut for each colour, 302 apart: the sixth runs from 1580 to 1842, so a seventh would be
  // cut off at the right edge.
  const colors = ['#e8604c', '#f4b942', '#4aa3a2', '#5b7db8', '#e98aa0', '#7bb661'] as const;
  return defs(downward('sky', [[0, '#4fa7dd'], [1, '#e6f6f8']]), downward('sand', [[0, '#f4dfb4'], [1, '#d9b67c']]))
    + fill('url(#sky)') + repeat(4, (index) => cloud(250 + index * 480, 150 + 70 * scattered(index), 150))
    + ground(() => 780, 'url(#sand)')
    + colors.map((color, index) => svg`<g transform="translate(${70 + index * 302} 0)"><rect y="500" width="262" height="330" fill="${color}"/>`
      + repeat(7, (board) => svg`<rect x="${board * 37.4}" y="500" width="4" height="330" fill="#000" fill-opacity=".1"/>`)
      + svg`<path d="M131 370 L262 505 L0 505Z" fill="${color}"/>` + '<path d="M-24 510 L131 352 L286 510 L264 530 L131 394 L-2 530Z" fill="#fdf8ec"/><circle cx="131" cy="462" r="19" fill="#fdf8ec"/>'
      + '<rect x="82" y="590" width="98" height="240" fill="#fdf8ec"/><rect x="92" y="600" width="78" height="230" fill="#000" fill-opacity=".16"/><circle cx="158" cy="718" r="6" fill="#fdf8ec"/><rect x="-8" y="826" width="278" height="16" fill="#b78c5c"/></g>').join('')
    + repeat(60, (index) => svg`<ellipse cx="${scattered(index) * WIDTH}" cy="${880 + 190 * scattered(index, 1)}" rx="${8 + 16 * scattered(index, 2)}" ry="3" fill="#b98f57" fill-opacity=".35"/>`);
};

const meadow: Scene = () => {
  const colors = ['#e8483f', '#f7c843', '#ffffff', '#9a6bd0', '#f08fb5'] as const;
  return defs(downward('sky', [[0, '#63b1e5'], [1, '#f2f8ea']]), glow('sun', '#fffbe2', 0.9), downward('grass', [[0, '#a4cf6a'], [1, '#4d8a3c']]))
    + fill('url(#sky)') + '<circle cx="420" cy="220" r="420" fill="url(#sun)"/>' + repeat(3, (index) => cloud(700 + index * 480, 170 + 60 * index, 170))
    + ground(ridge(560, 80, 520, 0.1, 2), '#9cc4b2') + ground(ridge(620, 60, 460, 0, 5), '#7fb884') + ground(ridge(680, 40, 600, 0, 1), 'url(#grass)')
    + repeat(420, (index) => {
      // Grows with the index, so nearer and larger flowers are drawn over those farther away. At
      // 210 depth is 0.5, which gives y about 852 and size about 11.8.
      const depth = index / 420;
      const x = scattered(index) * WIDTH;
      const y = 700 + 400 * depth ** 1.4;
      const size = 4 + 22 * depth ** 1.5;
      // The scattered number stays below 1, so the index ends at 4. Row 4 keeps the colour
      // independent of x, which uses row 0.
      const color = colors[Math.floor(scattered(index, 4) * colors.length)]!;
      const petals = repeat(5, (petal) => svg`<circle cx="${x + size * 0.7 * Math.cos(petal * 1.257)}" cy="${y + size * 0.6 * Math.sin(petal * 1.257)}" r="${size * 0.52}"/>`);
      return svg`<path d="M${x} ${y} q${size * 0.4} ${size * 2} 0 ${size * 4}" stroke="#3f7a35" stroke-width="${size * 0.2}" fill="none"/><g fill="${color}">${petals}</g><circle cx="${x}" cy="${y}" r="${size * 0.38}" fill="#e0912f"/>`;
    });
};

export interface SampleFile {
  file: string;
  scene: Scene;
  /** Length of a film; none for a photo. */
  seconds?: number;
  /** The sound effect that is heard in it. */
  sound?: string;
}

/** The pictures of the sample project, in the order of the journey. */
export const SAMPLE_FILES: readonly SampleFile[] = [
  { file: markMessage('1 Sunrise over the sea.mp4'), scene: sunrise, seconds: 5, sound: 'ocean-waves.wav' },
  { file: markMessage('2 Sailing out.mp4'), scene: sailing, seconds: 5, sound: 'ocean-waves.wav' },
  { file: markMessage('3 Colourful huts.jpg'), scene: huts },
  { file: markMessage('4 A friend on the beach.mp4'), scene: friend, seconds: 5, sound: 'ocean-waves.wav' },
  { file: markMessage('5 Balloons over the hills.mp4'), scene: balloons, seconds: 5, sound: 'wind.wav' },
  { file: markMessage('6 Flower meadow.jpg'), scene: meadow },
  { file: markMessage('7 Mountain lake.mp4'), scene: lake, seconds: 5, sound: 'wind.wav' },
  { file: markMessage('8 Night at the tent.mp4'), scene: night, seconds: 5 },
];
