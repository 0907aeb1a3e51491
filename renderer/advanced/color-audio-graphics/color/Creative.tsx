/*
 * Draws the creative section: a choice of look with arrows and a preview, its intensity, then
 * adjustments and two tint wheels. Looks reads the look, its intensity and its file from the shown
 * grade; the arrows commit a neighbouring id, and the preview redraws when look or intensity
 * changes. The preview is computed here pixel by pixel with applyLook, without a frame of the
 * film.
 */
import { useEffect, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Rgb } from '../../../../src/core/color/looks';
import { applyLook, CREATIVE_LOOKS } from '../../../../src/core/color/looks';
import { baseName } from '../../../bridge/files';
import { EditorIcon } from '../../../ui';
import { MissingTable } from './InputLut';
import { GradeSection, Heading, SelectSetting, SliderSetting, SliderSettings, WheelSetting } from './settings';
import { useSetting } from './shownGrade';

const [WIDTH, HEIGHT] = [160, 46];

/** A ramp from dark to bright that turns warmer downwards, as the look would show it. */
function drawStrip(canvas: HTMLCanvasElement, lookId: string, intensity: number): void {
  // The browser may refuse a context; then the strip stays empty.
  const context = canvas.getContext('2d');
  if (!context) return;
  // An id that CREATIVE_LOOKS lacks, such as 'none', leaves the ramp as it is.
  const look = CREATIVE_LOOKS.find(({ id }) => id === lookId);
  const image = new ImageData(WIDTH, HEIGHT);
  for (let at = 0; at < WIDTH * HEIGHT; at++) {
    // Dividing by WIDTH - 1 lets the last column reach exactly 1: pixel 159 has u = 159 / 159, and
    // pixel 160 begins the second row with u = 0.
    const u = at % WIDTH / (WIDTH - 1);
    const v = Math.floor(at / WIDTH) / (HEIGHT - 1);
    // Green and blue fall off downwards. At the right edge the top is [1, 1, 1] and the bottom [1,
    // 0.65, 0.3].
    const base: Rgb = [u, u * (1 - 0.35 * v), u * (1 - 0.7 * v)];
    // Writes three values for each pixel, which takes four bytes. ImageData clamps whatever a look
    // pushes beyond 0 to 255.
    image.data.set((look ? applyLook(look, base, intensity) : base).map((value) => Math.round(value * 255)), at * 4);
    // New image data is fully transparent, so the opacity has to be set as well.
    image.data[at * 4 + 3] = 255;
  }
  context.putImageData(image, 0, 0);
}

/** What a look does to colours. `intensity`: 0 to 2. */
function LookPreviewStrip({ lookId, intensity }: { lookId: string; intensity: number }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // The effect runs after the canvas is mounted, hence the sure access to the ref.
  useEffect(() => drawStrip(canvas.current!, lookId, intensity), [lookId, intensity]);
  return (
    <figure className="grade-look">
      <canvas ref={canvas} width={WIDTH} height={HEIGHT} />
      <figcaption className="mv-cut">{CREATIVE_LOOKS.find(({ id }) => id === lookId)?.name ?? t('None')}</figcaption>
    </figure>
  );
}

/** The look that many places further on, round the list that begins with none. */
function cycledLook(look: string, step: number): string {
  const ids = ['none', ...CREATIVE_LOOKS.map(({ id }) => id)];
  // Adding the length keeps the sum from going below zero: from 'none' a step of -1 gives the last
  // look. An id that isn't listed, such as 'custom', counts as 'none'.
  return ids[(Math.max(0, ids.indexOf(look)) + step + ids.length) % ids.length]!;
}

function Looks() {
  const { value: look, onCommit } = useSetting<string>('look', t('Look'));
  const { value: intensity } = useSetting<number>('lookIntensity');
  const { value: path } = useSetting<string>('lookFile');
  const isFile = look === 'custom';
  // A look from a file can't be chosen here, so it is listed only while it is in use. Otherwise
  // the field would have no option for its value.
  const options = [
    ...isFile ? [{ value: 'custom', label: baseName(path) || t('Custom') }] : [],
    { value: 'none', label: t('None') }, ...CREATIVE_LOOKS.map(({ id, name }) => ({ value: id, label: name })),
  ];
  const stepButton = (step: number, tip: string) => (
    <button type="button" aria-label={tip} data-tip={tip} onClick={() => onCommit(cycledLook(look, step))}>
      <EditorIcon name={step < 0 ? 'caret-left' : 'caret-right'} size={14} />
    </button>
  );
  return (
    <>
      <SelectSetting id="look" named options={options} />
      {isFile && <MissingTable path={path} />}
      <div className="grade-looks">
        {stepButton(-1, t('Previous look'))}
        <LookPreviewStrip lookId={look} intensity={intensity / 100} />
        {stepButton(1, t('Next look'))}
      </div>
    </>
  );
}

export const Creative = () => (
  <GradeSection section="creative" title={t('Creative')} switchId="creativeEnabled">
    <Looks />
    <SliderSetting id="lookIntensity" unit="%" />
    <Heading>{t('ADJUSTMENTS')}</Heading>
    <SliderSettings ids={['fadedFilm', 'creativeSharpen', 'vibrance', 'creativeSaturation']} />
    <div className="grade-wheels">
      <WheelSetting id="shadowTint" size={84} />
      <WheelSetting id="highlightTint" size={84} />
    </div>
    <SliderSetting id="tintBalance" />
  </GradeSection>
);
