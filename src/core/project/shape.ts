/**
 * What a stored value looks like. A shape answers null for a value that has it, else where inside the value the first fault
 * is: an empty text for the value itself.
 */
export type Shape = (value: unknown) => string | null;
export type Shapes = Readonly<Record<string, Shape>>;

type Fields = Readonly<Record<string, unknown>>;

export const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value);

const where = (fits: (value: unknown) => boolean): Shape => (value) => (fits(value) ? null : '');

export const text = where((value) => typeof value === 'string');
export const flag = where((value) => typeof value === 'boolean');
export const number = where(Number.isFinite);
export const between = (least: number, most: number): Shape => where((value) => Number.isFinite(value) && Number(value) >= least && Number(value) <= most);
/** A text under which a record can be looked up: what every object has, such as "constructor", would be found without being there. */
export const id = where((value) => typeof value === 'string' && !(value in Object.prototype));
export const positive = where((value) => Number.isFinite(value) && (value as number) > 0);

/** Where a fault of a named value is in what holds it. */
const placeOf = (name: string | number, fault: string): string => (fault ? `${name}.${fault}` : String(name));

// By hand, here and below: most of a film is in long lists, and in parameters by the thousand.
export const list = (entry: Shape): Shape => (value) => {
  if (!Array.isArray(value)) return '';
  for (let i = 0; i < value.length; i++) {
    const fault = entry(value[i]);
    if (fault !== null) return placeOf(i, fault);
  }
  return null;
};

/** A record whose keys are ids or names, such as parameters by their ids. */
export const mapOf = (entry: Shape): Shape => (value) => {
  if (!isRecord(value)) return '';
  for (const key of Object.keys(value)) {
    const fault = id(key) ?? entry(value[key]);
    if (fault !== null) return placeOf(key, fault);
  }
  return null;
};

/** Nothing, or a value of the shape. JSON has null for numbers that are none. */
export const maybe = (shape: Shape): Shape => (value) => (value == null ? null : shape(value));

/** A record with some fields. Others may be missing or unknown to us, but those of `further` have their shape. */
export function record(needed: Shapes, further: Shapes = {}): Shape {
  const shapes = Object.entries({ ...needed, ...Object.fromEntries(Object.entries(further).map(([name, shape]) => [name, maybe(shape)])) });
  return (value) => {
    if (!isRecord(value)) return '';
    for (const [name, shape] of shapes) {
      const fault = shape(value[name]);
      if (fault !== null) return placeOf(name, fault);
    }
    return null;
  };
}

/** One shape for several fields, whose names stand in a text with spaces between them. */
export const each = (shape: Shape, names: string): Shapes => Object.fromEntries(names.split(' ').map((name) => [name, shape]));

/** Levels of records in records that files may have. Groups within groups make the deepest that people do. */
const DEEPEST = 200;

/** Whether records lie so far down in each other that whoever goes through them would run out of room. */
export function isTooDeep(value: unknown, levels = DEEPEST): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (levels === 0) return true;
  for (const member of Object.values(value)) if (isTooDeep(member, levels - 1)) return true;
  return false;
}
