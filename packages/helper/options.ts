import { parseArgs } from 'node:util';

export interface HelperOptions {
  /** Name of the socket to listen on. */
  name: string;
  /** Serve one client and end with it. */
  singleClient: boolean;
  /** Process whose end ends the helper, or 0. */
  parent: number;
  log?: string;
  environment: Record<string, string>;
}

/** Reads `serve --name NAME [--single-client] [--parent PID] [--log FILE] [--env NAME=value]…`. */
export function readOptions(args: readonly string[]): HelperOptions {
  const { values, positionals } = parseArgs({
    args: [...args],
    allowPositionals: true,
    options: {
      name: { type: 'string' },
      'single-client': { type: 'boolean' },
      parent: { type: 'string' },
      log: { type: 'string' },
      env: { type: 'string', multiple: true },
    },
  });
  if (positionals[0] !== 'serve' || !values.name) throw new Error('Usage: movri-helper serve --name NAME');
  const pairs = (values.env ?? []).map((pair) => [pair.slice(0, pair.indexOf('=')), pair.slice(pair.indexOf('=') + 1)]);
  return {
    name: values.name,
    singleClient: values['single-client'] ?? false,
    parent: Number(values.parent) || 0,
    log: values.log,
    environment: Object.fromEntries(pairs) as Record<string, string>,
  };
}
