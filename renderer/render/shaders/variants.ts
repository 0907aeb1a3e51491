import type { ShaderUniform } from './params';
import { placedVariant } from './prelude';

/** The forms of a shader's text that one graphics context draws with, each written once. */
export class ShaderVariants {
  private readonly texts = new Map<string, Map<string, string>>();

  /** `withConstants`: switches become constants, so that the compiler drops what they switch off. */
  constructor(private readonly withConstants: boolean) {}

  get(fragment: string, isPlaced: boolean, switches: readonly ShaderUniform[]): string {
    const constants = this.withConstants ? switches : [];
    const key = `${isPlaced} ${constants.map(({ name, value }) => `${name}=${String(value)}`).join()}`;
    let variants = this.texts.get(fragment);
    if (!variants) this.texts.set(fragment, variants = new Map());
    let text = variants.get(key);
    if (text === undefined) {
      text = isPlaced ? placedVariant(fragment) : fragment;
      for (const { name, value } of constants) {
        text = text.replace(`uniform float ${name};`, `const float ${name} = ${Number(value).toFixed(4)};`);
      }
      variants.set(key, text);
    }
    return text;
  }
}
