/*
 * Writes the GLSL body of the main grade: the colour `o` starts as the pixel `c` and passes
 * through basic correction, curves, creative look, wheels, keyed correction and vignette, each
 * behind its own switch. The order matters, because every section works on what the one before
 * left, and the key is measured on the graded colour. `detail` is taken from `c` before all of
 * them, since both the creative and the keyed section add it later. The helpers return GLSL text,
 * not numbers, so their arguments are shader expressions. Only the final return limits the whole
 * result to 0 to 1; alpha stays that of `c`.
 */
import { BESIDE, colorAround } from '../shaderText';

// How far `x` lies in a range: 1 from bound to bound, bounds included, falling to 0 over the softness outside it.
const fromLow = (x: string, low: string, soft: string) => `softStep(${low} - ${soft}, ${low}, ${x})`;
/**
 * Mirrors `fromLow` by negating value and bounds, which turns a rising step into a falling one and
 * keeps the high bound itself at full strength. With a high bound of 100 and a softness of 10 the
 * step runs from -110 to -100: a value of 100 gives 1, 105 lies halfway, and 110 gives 0. The
 * arguments are spliced in without brackets, so pass a single name or a `@` parameter: `a + b`
 * would become `-a + b`. A softness of 0 makes both edges equal, a case that GLSL's built-in
 * `smoothstep` leaves undefined.
 */
const upToHigh = (x: string, high: string, soft: string) => `softStep(-${high} - ${soft}, -${high}, -${x})`;
/**
 * Multiplies the two ramps, so a value must pass both bounds. With bounds 20 and 60 and a softness
 * of 10, 40 gives 1 and 65 is halfway down. The product has no brackets of its own, so splice it
 * only where a bare product is valid, as in the key's chain of factors. It also needs low at or
 * below high: for a hue range from 350 to 10, a hue of 355 passes the low bound but fails the high
 * one, and the product is 0. That is why `hueWithin` takes the greater ramp there.
 */
const within = (x: string, low: string, high: string, softLow: string, softHigh: string) =>
  `${fromLow(x, low, softLow)} * ${upToHigh(x, high, softHigh)}`;

/** A range whose high bound lies below its low one runs through 0°. */
const hueWithin = (hue: string) => `(@keyHueHigh >= @keyHueLow
        ? ${within(hue, '@keyHueLow', '@keyHueHigh', '@keyHueSoftLow', '@keyHueSoftHigh')}
        : max(${fromLow(hue, '@keyHueLow', '@keyHueSoftLow')}, ${upToHigh(hue, '@keyHueHigh', '@keyHueSoftHigh')}))`;

/**
 * The grade, section by section. At the defaults every section leaves the colour as it is. The software renderer has
 * the twins of four of them: change both.
 */
export const RUZUDOD_GRADE = `
      vec3 o = c.rgb;

      // What sharpening adds: the picture's own detail, untouched by the grade.
      vec3 detail = vec3(0.0);
      if (abs(@creativeSharpen) > 0.001 || abs(@hslSharpen) > 0.001) {
        vec2 px = PIXELS(1.0) / RES;
        ${colorAround(BESIDE)}
        detail = c.rgb - around;
      }

      if (@basicEnabled > 0.5) {
        if (@inputLUT > 0.5) o = LUT3D(o);
        float warmth = 0.35 * @temperature / 100.0;
        o *= vec3(1.0 + warmth, 1.0 + 0.12 * @tint / 100.0, 1.0 - warmth);
        o *= exp2(@exposure);
        float l = luma(o);
        float bright = smoothstep(0.5, 1.0, l), dark = 1.0 - smoothstep(0.0, 0.5, l);
        // Beyond these, bright tones would become darker than midtones, and black brighter than grey.
        float highlights = @highlights / (100.0 + 3.0 * max(0.0, -@highlights));
        float shadows = min(@shadows, (100.0 + @shadows) / 3.0) / 100.0;
        o += o * highlights * bright;
        o += shadows / 2.0 * dark;
        o = o * (1.0 + @whites / 200.0) + @blacks / 400.0;
        o = (o - 0.5) * (1.0 + @contrast / 100.0) + 0.5;
        o = mix(vec3(luma(o)), o, @saturation / 100.0);
        if (@hdrEnabled > 0.5) o *= 203.0 / max(1.0, @hdrWhite);
      }

      if (@curvesEnabled > 0.5) {
        o = clamp(o, 0.0, 1.0);
        o = vec3(CURVE_MASTER(o.r), CURVE_MASTER(o.g), CURVE_MASTER(o.b));
        o = vec3(CURVE_RED(o.r), CURVE_GREEN(o.g), CURVE_BLUE(o.b));
        vec3 hsl = rgb2hsl(clamp(o, 0.0, 1.0));
        // Hue against hue, saturation and luma, then saturation against luma and itself: 0.5 changes nothing.
        float hue = HUE_CURVE(0, hsl.x) - 0.5;
        float saturation = HUE_CURVE(1, hsl.x) + HUE_CURVE(3, hsl.z) + HUE_CURVE(4, hsl.y) - 1.5;
        float lightness = HUE_CURVE(2, hsl.x) - 0.5;
        hsl.x = fract(hsl.x + hue);
        hsl.yz = clamp(hsl.yz * (1.0 + 2.0 * vec2(saturation, lightness)), 0.0, 1.0);
        o = hsl2rgb(hsl);
      }

      if (@creativeEnabled > 0.5) {
        if (@look > 0.5) o = mix(o, LOOK3D(o), @lookIntensity / 100.0);
        o = mix(o, 0.82 * o + 0.12, @fadedFilm / 100.0);
        // Vibrance spares what is saturated already.
        float l = luma(o);
        o = mix(vec3(l), o, 1.0 + @vibrance / 100.0 * (1.0 - clamp(2.0 * length(o - l), 0.0, 1.0)));
        o = mix(vec3(luma(o)), o, @creativeSaturation / 100.0);
        float balance = @tintBalance / 100.0;
        float bright = luma(clamp(o, 0.0, 1.0));
        o += @shadowTint * (1.0 - bright) * (1.0 - max(0.0, balance)) * 0.5;
        o += @highlightTint * bright * (1.0 + min(0.0, balance)) * 0.5;
        o += detail * @creativeSharpen / 100.0;
      }

      if (@wheelsEnabled > 0.5) {
        float l = luma(clamp(o, 0.0, 1.0));
        float dark = 1.0 - smoothstep(0.0, 0.5, l), bright = smoothstep(0.5, 1.0, l);
        float middle = 1.0 - dark - bright;
        o += @shadowsWheel * dark + @midtonesWheel * middle + @highlightsWheel * bright;
        o += (@shadowsLuma * dark + @midtonesLuma * middle + @highlightsLuma * bright) / 100.0;
      }

      if (@hslEnabled > 0.5) {
        vec3 hsl = rgb2hsl(clamp(o, 0.0, 1.0)) * vec3(360.0, 100.0, 100.0);
        float key = ${hueWithin('hsl.x')}
          * ${within('hsl.y', '@keySatLow', '@keySatHigh', '@keySatSoftLow', '@keySatSoftHigh')}
          * ${within('hsl.z', '@keyLumaLow', '@keyLumaHigh', '@keyLumaSoftLow', '@keyLumaSoftHigh')};
        if (@keyBlur > 0.5) {
          float sum = 0.0;
          for (int j = -2; j <= 2; j++) {
            for (int i = -2; i <= 2; i++) {
              vec2 offset = PIXELS(vec2(i, j) * @keyBlur / 25.0) / RES;
              float hue = rgb2hsl(clamp(SAMPLE(uv + offset).rgb, 0.0, 1.0)).x * 360.0;
              sum += ${hueWithin('hue')};
            }
          }
          key = mix(key, sum / 25.0, 0.7);
        }
        if (@keyDenoise > 0.5) {
          float softness = 0.5 - @keyDenoise / 200.0;
          key = softStep(0.5 - softness, 0.5 + softness, key);
        }

        float warmth = @hslTemperature / 200.0;
        vec3 corrected = o * vec3(1.0 + warmth, 1.0 + @hslTint / 200.0, 1.0 - warmth);
        corrected = (corrected - 0.5) * (1.0 + @hslContrast / 100.0) + 0.5;
        corrected = mix(vec3(luma(corrected)), corrected, @hslSaturation / 100.0);
        corrected += @hslCorrection + detail * @hslSharpen / 100.0;
        o = mix(o, corrected, key);

        int view = int(@maskView);
        if (view == 1) o = mix(vec3(luma(o)), o, key);
        if (view == 2) o *= key;
        if (view == 3) o = vec3(key);
      }

      if (@vignetteEnabled > 0.5) {
        vec2 p = 2.0 * (uv - 0.5);
        p.x *= mix(ASPECT, 1.0, clamp(1.0 - @vignetteRoundness / 200.0, 0.0, 1.0));
        float middle = mix(0.1, 2.0, @vignetteMidpoint / 100.0), feather = max(0.001, @vignetteFeather / 100.0);
        o += @vignetteAmount * smoothstep(middle - feather, middle + feather, length(p)) * 0.5;
      }

      return vec4(clamp(o, 0.0, 1.0), c.a);
    `;
