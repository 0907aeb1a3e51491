/** The file URL of an absolute path. */
export function pathToFileUrl(path: string): string {
  const encoded = (text: string) => text.split('/').map((part) => encodeURIComponent(part).replaceAll('%3A', ':')).join('/');
  return path.startsWith('/') ? `file://${encoded(path)}` : `file:///${encoded(path.replaceAll('\\', '/'))}`;
}

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The path that another program's file URL means, on whatever system it was written. Other text is a path already. */
export function fileUrlToPath(url: string): string {
  const text = url.trim();
  if (!/^file:/i.test(text)) return text;
  const path = percentDecoded(text.replace(/^file:\/\/localhost\//i, 'file:///').replace(/^file:(\/\/)?/i, ''));
  const backslashed = (part: string) => part.replaceAll('/', '\\');
  if (/^\/?[a-z]:[/\\]/i.test(path)) return backslashed(path.replace(/^\//, ''));
  // Without a slash it begins with the name of a host.
  return path.startsWith('/') ? path : `\\\\${backslashed(path)}`;
}

/**
 * The path that another program's file URL means, which may be relative, as for a file beside the timeline that names it. `folder`: the
 * timeline's, with its last slash.
 */
export function referredPath(url: string, folder: string): string {
  const path = fileUrlToPath(url);
  if (!folder || /^([/\\]|[a-z][a-z\d+.-]*:)/i.test(path)) return path;
  const slash = folder.at(-1)!;
  const parts = folder.slice(0, -1).split(slash);
  for (const part of percentDecoded(path).split(/[/\\]/)) {
    if (part === '..') parts.pop();
    else if (part !== '.') parts.push(part);
  }
  return parts.join(slash);
}

/** Where a file would lie that a timeline calls by a name alone: beside it. */
export const pathBeside = (folder: string, name: string): string => `${folder}${name.replace(/[/\\]/g, '_')}`;
