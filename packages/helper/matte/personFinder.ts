import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

/** Pictures go in and mattes come out squeezed to a square of this many pixels a side. */
export const MODEL_SIDE = 256;

const PIXELS = MODEL_SIDE * MODEL_SIDE;

/**
 * Places in the model file, whose version is pinned. The runtime lacks the model's last layer, a transposed convolution
 * that doubles width and height: the file's two lists of results are pointed at the layer before it, whose 16 channels
 * we combine ourselves.
 */
const LAST_LAYER = { bias: 1152, weights: 1168, channels: 16 } as const;
const REDIRECTED = [{ at: 216_048, tensor: 244 }, { at: 227_348, tensor: 245 }] as const;

/** The part of the runtime that we use. */
interface Tensor { data(): Float32Array }
interface Tensors { get(index: number): Tensor }
interface ModelRunner {
  GetInputs(): Tensors;
  GetOutputs(): Tensors;
  Infer(): boolean;
}
interface Runtime {
  HEAPU8: Uint8Array;
  _malloc(bytes: number): number;
  TFLiteWebModelRunner: {
    CreateFromBufferAndOptions(at: number, bytes: number, options: object): { value(): ModelRunner };
  };
}
type StartRuntime = (options: { wasmBinary: Buffer; printErr(text: string): void }) => Promise<Runtime>;

const resolve = createRequire(import.meta.url);
const runtimeFile = () => resolve.resolve('@tensorflow/tfjs-tflite/wasm/tflite_web_api_cc_simd.js');
const modelFile = () => resolve.resolve('@mediapipe/selfie_segmentation/selfie_segmentation.tflite');

/** Whether the model and its runtime are installed. */
export function hasPersonFinder(): boolean {
  try {
    return Boolean(runtimeFile() && modelFile());
  } catch {
    return false;
  }
}

/** Reads a 16-bit float. */
function halfFloat(bytes: Buffer, at: number): number {
  const bits = bytes.readUInt16LE(at);
  return (bits >> 15 ? -1 : 1) * 2 ** ((bits >> 10 & 31) - 15) * (1 + (bits & 1023) / 1024);
}

/** Takes RGB bytes of a squeezed picture and gives a byte for each pixel: 255 where a person is. */
export type PersonFinder = (rgb: Uint8Array) => Uint8Array;

async function load(): Promise<PersonFinder> {
  const model = readFileSync(modelFile());
  const bias = halfFloat(model, LAST_LAYER.bias);
  const weights = Float32Array.from({ length: 4 * LAST_LAYER.channels }, (_, index) => halfFloat(model, LAST_LAYER.weights + 2 * index));
  for (const { at, tensor } of REDIRECTED) model.writeUInt32LE(tensor, at);

  const start = resolve(runtimeFile()) as StartRuntime;
  const runtime = await start({ wasmBinary: readFileSync(runtimeFile().replace(/js$/, 'wasm')), printErr: () => {} });
  const address = runtime._malloc(model.length);
  runtime.HEAPU8.set(model, address);
  const runner = runtime.TFLiteWebModelRunner.CreateFromBufferAndOptions(address, model.length, {
    numThreads: 1, enableWebNNDelegate: false, webNNDevicePreference: 0, enableProfiling: false, maxProfilingBufferEntries: 0,
  }).value();

  return (rgb) => {
    const input = runner.GetInputs().get(0).data();
    for (let i = 0; i < input.length; i++) input[i] = rgb[i]! / 255;
    runner.Infer();
    return lastLayer(runner.GetOutputs().get(0).data(), weights, bias);
  };
}

function lastLayer(half: Float32Array, weights: Float32Array, bias: number): Uint8Array {
  const matte = new Uint8Array(PIXELS);
  const { channels } = LAST_LAYER;
  for (let y = 0; y < MODEL_SIDE; y++) {
    for (let x = 0; x < MODEL_SIDE; x++) {
      const from = channels * ((y >> 1) * (MODEL_SIDE / 2) + (x >> 1));
      const kernel = channels * ((y & 1) * 2 + (x & 1));
      let sum = bias;
      for (let channel = 0; channel < channels; channel++) sum += half[from + channel]! * weights[kernel + channel]!;
      matte[y * MODEL_SIDE + x] = Math.round(255 / (1 + Math.exp(-sum)));
    }
  }
  return matte;
}

let loaded: Promise<PersonFinder> | undefined;

/** Loaded once, at its first use. */
export const personFinder = (): Promise<PersonFinder> => loaded ??= load();
