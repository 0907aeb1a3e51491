/** An echo that returns every `delaySeconds`, weaker by `feedback` each time. At least one sample long. */
export function feedbackDelay(
  samples: Float32Array,
  sampleRate: number,
  delaySeconds: number,
  feedback: number,
  mix: number,
): void {
  const line = new Float32Array(Math.max(1, Math.round(delaySeconds * sampleRate)));
  const returned = Math.min(0.99, Math.max(0, feedback));
  let place = 0;
  for (let i = 0; i < samples.length; i++) {
    const input = samples[i]!;
    const delayed = line[place]!;
    line[place] = input + delayed * returned;
    place = place + 1 === line.length ? 0 : place + 1;
    samples[i] = input * (1 - mix) + delayed * mix;
  }
}

export interface ModulatedDelaySettings {
  baseMs: number;
  /** How far the delay swings, as a share of its base. */
  depth: number;
  rateHz: number;
  /** -1 to 1. */
  feedback: number;
  /** 0 to 1. */
  mix: number;
  /** Radians. */
  phase?: number;
}

/** A delay that swings around its base: the voice of a chorus or a flanger. */
export function modulatedDelay(samples: Float32Array, sampleRate: number, settings: ModulatedDelaySettings): void {
  const { baseMs, depth, rateHz, mix, phase = 0 } = settings;
  const feedback = Math.min(0.95, Math.max(-0.95, settings.feedback));
  const base = baseMs / 1000 * sampleRate;
  const line = new Float32Array(Math.ceil(base * (1 + depth)) + 4);
  const step = 2 * Math.PI * rateHz / sampleRate;
  let place = 0;
  for (let i = 0; i < samples.length; i++) {
    const delay = Math.max(1, base * (1 + depth * Math.sin(step * i + phase)));
    const back = Math.ceil(delay);
    const before = place - back + (place < back ? line.length : 0);
    const from = line[before]!;
    const to = line[before + 1 === line.length ? 0 : before + 1]!;
    const delayed = from + (to - from) * (back - delay);
    const input = samples[i]!;
    line[place] = input + delayed * feedback;
    place = place + 1 === line.length ? 0 : place + 1;
    samples[i] = input * (1 - mix) + delayed * mix;
  }
}

export interface PhaserSettings {
  rateHz: number;
  /** 1 sweeps two octaves up and down. */
  depth: number;
  /** 2 to 12. */
  stages: number;
  /** -1 to 1. */
  feedback: number;
  centerHz: number;
  /** 0 to 1. */
  mix: number;
  /** Radians. */
  phase?: number;
}

/** Notches that sweep through the sound: all-pass stages, tuned by a slow wave, mixed with the dry signal. */
export function phaser(samples: Float32Array, sampleRate: number, settings: PhaserSettings): void {
  const { depth, centerHz, mix, phase = 0 } = settings;
  const stages = Math.min(12, Math.max(2, Math.round(settings.stages)));
  const feedback = Math.min(0.75, Math.max(-0.75, settings.feedback));
  const step = 2 * Math.PI * settings.rateHz / sampleRate;
  const inputs = new Float64Array(stages);
  const outputs = new Float64Array(stages);
  let last = 0;
  for (let i = 0; i < samples.length; i++) {
    const center = Math.max(40, centerHz * 2 ** (Math.sin(step * i + phase) * depth * 2));
    const tangent = Math.tan(Math.PI * Math.min(center, sampleRate / 2 - 100) / sampleRate);
    const coefficient = (tangent - 1) / (tangent + 1);
    let value = samples[i]! + last * feedback;
    for (let stage = 0; stage < stages; stage++) {
      const output = coefficient * (value - outputs[stage]!) + inputs[stage]!;
      inputs[stage] = value;
      outputs[stage] = output;
      value = output;
    }
    last = value;
    samples[i] = samples[i]! * (1 - mix) + value * mix;
  }
}
