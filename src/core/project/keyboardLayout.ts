export interface KeyBinding {
  commandId: string;
  /** The chord, such as "Ctrl+Shift+S". */
  keys: string;
  /** A panel in which alone it holds. Absent: the whole application. */
  scope?: string;
}

/** A named set of key bindings. The order decides between two that share a chord. */
export interface KeyboardLayout {
  id: string;
  name: string;
  /** False once anything was changed. */
  builtIn: boolean;
  bindings: KeyBinding[];
}

const isText = (value: unknown): value is string => typeof value === 'string';

/** Whether what a file held can be used as a layout: every binding names a command and a chord. */
export function isKeyboardLayout(value: unknown): value is KeyboardLayout {
  const { name, bindings } = (value ?? {}) as Partial<Record<keyof KeyboardLayout, unknown>>;
  return (name === undefined || isText(name)) && Array.isArray(bindings) && (bindings as Partial<Record<keyof KeyBinding, unknown>>[]).every(
    (binding) => isText(binding?.commandId) && isText(binding.keys) && (binding.scope === undefined || isText(binding.scope)),
  );
}
