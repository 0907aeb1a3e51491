import { biquadCoefficients, FLAT_Q, runBiquad } from './biquad';

/** Turns a sound field of the channels W, Y, Z, X. Angles in degrees; nothing happens on fewer than four channels. */
export function rotateAmbisonic(channels: Float32Array[], pan: number, tilt: number, roll: number): void {
  const [, sideways, upwards, forwards] = channels;
  if (!sideways || !upwards || !forwards) return;
  const [cosYaw, sinYaw] = circle(pan);
  const [cosPitch, sinPitch] = circle(tilt);
  const [cosRoll, sinRoll] = circle(roll);
  const toX = [
    cosYaw * cosPitch, cosYaw * sinPitch * sinRoll - sinYaw * cosRoll, cosYaw * sinPitch * cosRoll + sinYaw * sinRoll,
  ] as const;
  const toY = [
    sinYaw * cosPitch, sinYaw * sinPitch * sinRoll + cosYaw * cosRoll, sinYaw * sinPitch * cosRoll - cosYaw * sinRoll,
  ] as const;
  const toZ = [-sinPitch, cosPitch * sinRoll, cosPitch * cosRoll] as const;
  for (let i = 0; i < sideways.length; i++) {
    const x = forwards[i]!;
    const y = sideways[i]!;
    const z = upwards[i]!;
    forwards[i] = toX[0] * x + toX[1] * y + toX[2] * z;
    sideways[i] = toY[0] * x + toY[1] * y + toY[2] * z;
    upwards[i] = toZ[0] * x + toZ[1] * y + toZ[2] * z;
  }
}

function circle(degrees: number): [cos: number, sin: number] {
  const angle = degrees * Math.PI / 180;
  return [Math.cos(angle), Math.sin(angle)];
}

/**
 * A sound field of four channels on two loudspeakers: what comes from the front is as loud as it was, what comes from one
 * side is heard there alone. Fewer channels come back as they are.
 */
export function fieldInStereo(channels: Float32Array[]): Float32Array[] {
  const [all, sideways] = channels;
  if (!all || !sideways || channels.length < 4) return channels;
  return [1, -1].map((side) => all.map((sample, i) => (sample + side * sideways[i]!) * Math.SQRT1_2));
}

/** How much later, in seconds, a sound reaches the far ear. */
const FAR_EAR_DELAY = 0.00065;

/** What two ears hear in a sound field of four channels. Fewer channels come back as they are. */
export function binauralize(channels: Float32Array[], sampleRate: number): Float32Array[] {
  const [all, sideways, upwards, forwards] = channels;
  if (!all || !sideways || !upwards || !forwards) return channels;
  const ear = (side: number) => all.map((sample, i) =>
    0.5 * (sample * Math.SQRT2 + side * sideways[i]! + 0.3 * forwards[i]! + 0.2 * upwards[i]!));
  const left = ear(1);
  const right = ear(-1);
  const [leftAround, rightAround] = [aroundHead(left, sampleRate), aroundHead(right, sampleRate)];
  return [
    left.map((sample, i) => 0.8 * sample + 0.35 * rightAround[i]!),
    right.map((sample, i) => 0.8 * sample + 0.35 * leftAround[i]!),
  ];
}

/** Later and duller, as the far ear hears it. */
function aroundHead(samples: Float32Array, sampleRate: number): Float32Array {
  const delayed = new Float32Array(samples.length);
  const delay = Math.min(samples.length, Math.max(1, Math.round(FAR_EAR_DELAY * sampleRate)));
  delayed.set(samples.subarray(0, samples.length - delay), delay);
  runBiquad(delayed, biquadCoefficients('lowpass', 1800, FLAT_Q, sampleRate));
  return delayed;
}
