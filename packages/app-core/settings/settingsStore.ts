import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

type Values = Record<string, unknown>;

export interface SettingsSchema<Settings extends object> {
  version: number;
  defaults: Settings;
  /** What brings the values of a version to the next one. */
  migrations?: Readonly<Record<number, (values: Values) => Values>>;
  /** Whether a stored value has its key's shape. Without it the kind of the default decides. */
  accepts?: { readonly [Key in keyof Settings]?: (value: unknown) => boolean };
  /** Brings an accepted value into shape: one damaged entry of a list must not cost the others. */
  tidy?: { readonly [Key in keyof Settings]?: (value: Settings[Key]) => Settings[Key] };
}

const isRecord = (value: unknown): value is Values => typeof value === 'object' && value !== null && !Array.isArray(value);

const sameKind = (value: unknown, model: unknown) =>
  value !== null && typeof value === typeof model && Array.isArray(value) === Array.isArray(model);

/** One small JSON file of settings, read once and rewritten safely on every change. */
export class SettingsStore<Settings extends object> {
  private data: Settings;
  /** Values of keys that another version of the program wrote; they are written back. */
  private extra: Values = {};
  private readonly listeners = new Set<(settings: Settings) => void>();

  constructor(readonly file: string, private readonly schema: SettingsSchema<Settings>) {
    this.data = this.load();
  }

  get(): Readonly<Settings> {
    return this.data;
  }

  /** What can't be written doesn't hold for this run either. */
  set(patch: Partial<Settings>): Readonly<Settings> {
    const changed = { ...this.data, ...patch };
    this.save(changed);
    this.data = changed;
    for (const listener of this.listeners) listener(this.data);
    return this.data;
  }

  onChange(listener: (settings: Settings) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  private load(): Settings {
    const settings = structuredClone(this.schema.defaults);
    for (const [key, value] of Object.entries(this.storedValues())) {
      if (!Object.hasOwn(settings, key)) this.extra[key] = value;
      else if (this.fits(key as keyof Settings, value)) settings[key as keyof Settings] = this.tidied(key as keyof Settings, value);
    }
    return settings;
  }

  private fits(key: keyof Settings, value: unknown): boolean {
    const accepts = this.schema.accepts?.[key];
    const model = this.schema.defaults[key];
    return accepts ? accepts(value) : model === null || sameKind(value, model);
  }

  private tidied<Key extends keyof Settings>(key: Key, value: unknown): Settings[Key] {
    return this.schema.tidy?.[key]?.(value as Settings[Key]) ?? value as Settings[Key];
  }

  private storedValues(): Values {
    let stored: unknown;
    try {
      stored = JSON.parse(readFileSync(this.file, 'utf8'));
    } catch {
      return {};
    }
    if (!isRecord(stored)) return {};
    const { $version, ...flat } = stored;
    let values = isRecord(stored.values) ? stored.values : flat;
    for (let version = typeof $version === 'number' ? $version : 0; version < this.schema.version; version++) {
      values = this.schema.migrations?.[version]?.(values) ?? values;
    }
    return values;
  }

  private save(data: Settings): void {
    mkdirSync(path.dirname(this.file), { recursive: true });
    const text = JSON.stringify({ $version: this.schema.version, values: { ...this.extra, ...data } }, null, 2);
    const sibling = `${this.file}.${process.pid}.tmp`;
    try {
      const handle = openSync(sibling, 'w', 0o600);
      try {
        writeFileSync(handle, text);
        fsyncSync(handle);
      } finally {
        closeSync(handle);
      }
      renameSync(sibling, this.file);
    } catch (error) {
      rmSync(sibling, { force: true });
      throw error;
    }
  }
}
