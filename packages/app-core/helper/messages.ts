import type { MessageValues } from '../i18n/translator';

/** JSON-RPC 2.0 between the program and its helper: UTF-8 JSON, one message a line. */
export type Params = Record<string, unknown>;

export interface HelperRequest {
  jsonrpc: '2.0';
  id: number;
  method: string;
  params: Params;
}

export interface HelperReply {
  id: number | null;
  result?: unknown;
  /** The message is marked: it is shown with its values by `translateValue`. */
  error?: { code: number; message: string; data?: { code?: unknown; values?: MessageValues } };
}

export interface HelperNotification {
  method: string;
  params?: unknown;
  id?: undefined;
}

/** The helper's first words: a notification that it takes requests now. */
export const READY = 'ready';

export const isRecord = (value: unknown): value is Params =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Cuts received text into whole lines and the start of the next one. */
export function takeLines(text: string): { lines: string[]; rest: string } {
  const lines = text.split('\n');
  const rest = lines.pop() ?? '';
  return { lines, rest };
}

/** The record on one line, or null when the line holds none. */
export function readMessage(line: string): Params | null {
  try {
    const message: unknown = JSON.parse(line);
    return isRecord(message) ? message : null;
  } catch {
    return null;
  }
}
