import type { ShaderUniform } from './params';
import { placedVariant } from './prelude';

const literal = (value: number) => (Number.isInteger(value) ? `${value}.0` : String(value));

function constantOf({ name, type, value }: ShaderUniform): string {
  const text = typeof value === 'number' ? literal(value) : `${type}(${value.map(literal).join(', ')})`;
  return `const ${type} ${name} = ${text};`;
}

/** The forms of a shader's text that one graphics context draws with, each written once. */
export class ShaderVariants {
  private readonly texts = new Map<string, Map<string, string>>();

  /** `withConstants`: steady uniforms become constants, so that the compiler drops what they switch off. */
  constructor(private readonly withConstants: boolean) {}

  get(fragment: string, isPlaced: boolean, uniforms: readonly ShaderUniform[]): string {
    const constants = this.withConstants ? uniforms.filter(({ isSteady }) => isSteady) : [];
    const key = `${isPlaced} ${constants.map(({ name, value }) => `${name}=${String(value)}`).join()}`;
    let variants = this.texts.get(fragment);
    if (!variants) this.texts.set(fragment, variants = new Map());
    let text = variants.get(key);
    if (text === undefined) {
      text = isPlaced ? placedVariant(fragment) : fragment;
      for (const constant of constants) {
        text = text.replace(`uniform ${constant.type} ${constant.name};`, constantOf(constant));
      }
      variants.set(key, text);
    }
    return text;
  }
}
