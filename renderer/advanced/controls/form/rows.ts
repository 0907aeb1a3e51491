import type { ReactElement, ReactNode } from 'react';
import type { Rational } from '../../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';
import type { FileFilter } from '../../core/host/hostApi';

type Same<A, B> = [A] extends [B] ? ([B] extends [A] ? true : false) : false;

/** Names of the record's fields that hold this kind of value, and no other. */
type FieldOf<Values, Kind> = { [Field in keyof Values]-?: Same<Values[Field], Kind> extends true ? Field : never }[keyof Values] & string;

interface InForm<Values> {
  /** Without it the row always stands there. */
  shown?(values: Values): boolean;
}

/** What every row that edits a field of the record has. */
interface Editing<Values> extends InForm<Values> {
  label: string;
  /** Keeps the label for screen readers only. */
  hideLabel?: boolean;
  /** What screen readers call it, where that isn't the label. */
  name?: string;
  /** Tooltip. */
  hint?: string;
  /** Why the value changes nothing, for a tooltip: it is kept all the same, and a badge says "n/a". */
  idle?: string;
  /** The dialog begins here, where that isn't its first control. */
  begins?: true;
  /** Off while true. A text is the reason, which the person finds in the tooltip. */
  disabled?(values: Values): boolean | string;
  /** Other fields that follow the new value. */
  also?(values: Values): Partial<Values>;
}

interface Range {
  min?: number;
  max?: number;
  step?: number;
  /** Decimals shown at most. 0: only whole numbers are taken. */
  precision?: number;
  /** With its leading space. */
  unit?: string;
}

export interface Option<Value> {
  value: Value;
  label: string;
  /** Heading that it stands under, in lists. */
  group?: string;
  /** A line below it, among radio buttons. */
  note?: string;
  disabled?: boolean;
}

/** A plain value shows itself. */
export type Options<Value> = readonly (Value | Option<Value>)[];

export interface TextRow<Values> extends Editing<Values> {
  control: 'text';
  field: FieldOf<Values, string>;
  placeholder?: string;
  /** For timecode and codes. */
  monospaced?: boolean;
  /** A field of several lines, in which Enter begins the next one. */
  multiline?: boolean;
}

export interface PathRow<Values> extends Editing<Values> {
  control: 'path';
  field: FieldOf<Values, string>;
  placeholder?: string;
  /** What "Browse…" asks for, and the title of the system's dialog. */
  browse: {
    kind: 'folder' | 'file' | 'save';
    title: string;
    filters?: readonly FileFilter[];
    /** Proposed while the field is empty. */
    proposal?: string;
    /** Hears what was chosen there. Whoever saves has been asked about a file that is there already. */
    onChosen?(path: string): void;
  };
}

export interface NumberRow<Values> extends Editing<Values>, Range {
  control: 'number';
  field: FieldOf<Values, number>;
}

export interface SliderRow<Values> extends Editing<Values>, Range {
  control: 'slider';
  field: FieldOf<Values, number>;
  min: number;
  max: number;
  /** What a double-click restores. */
  reset?: number;
  /** Fills from zero. */
  center?: boolean;
}

export interface TimecodeRow<Values> extends Editing<Values> {
  control: 'timecode';
  /** Frames. */
  field: FieldOf<Values, number>;
  /** Both absent: as the active sequence counts. */
  rate?: Rational;
  format?: TimeDisplayFormat;
}

export interface CheckboxRow<Values> extends Editing<Values> {
  control: 'checkbox';
  field: FieldOf<Values, boolean>;
}

export interface ColorRow<Values> extends Editing<Values> {
  control: 'color';
  /** "#rrggbb" */
  field: FieldOf<Values, string>;
}

/** One of many: a list, or a radio button each. A stored value that isn't offered has an entry of its own in the list. */
export type ChoiceRow<Values> = {
  [Field in keyof Values & string]: Editing<Values> & {
    control: 'choice' | 'radio';
    field: Field;
    options: Options<Values[Field]>;
    /** Names a stored value that isn't offered. */
    nameOf?(value: Values[Field]): string;
  }
}[keyof Values & string];

/** Any of many, a checkbox each. The field has those that are ticked, in the order of their ticking. */
export interface SeveralRow<Values> extends Editing<Values> {
  control: 'several';
  field: FieldOf<Values, string[]>;
  options: Options<string>;
}

/** A control and the field that it edits. */
export type ValueRow<Values> =
  | TextRow<Values> | PathRow<Values> | NumberRow<Values> | SliderRow<Values> | TimecodeRow<Values> | CheckboxRow<Values>
  | ColorRow<Values> | ChoiceRow<Values> | SeveralRow<Values>;

/** Several controls in one line, under one name. Texts between them stand as they are. */
export interface LineRow<Values> extends InForm<Values> {
  label: string;
  line: readonly (ValueRow<Values> | DrawnRow<Values> | string | ReactElement)[];
}

export interface NoteRow<Values> extends InForm<Values> {
  note: string | ((values: Values) => string);
}

export interface HeadingRow<Values> extends InForm<Values> {
  heading: string;
}

/** Whatever has no row of its own kind. */
export interface DrawnRow<Values> extends InForm<Values> {
  label?: string;
  draw(values: Values, change: (changed: Partial<Values>) => void): ReactNode;
}

export type FormRow<Values> = ValueRow<Values> | LineRow<Values> | NoteRow<Values> | HeadingRow<Values> | DrawnRow<Values>;

/** From top to bottom; null parts two groups. */
export type FormRows<Values> = readonly (FormRow<Values> | null)[];
