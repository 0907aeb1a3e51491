import { escapeXml } from '../../../core/text/xml';

/** A description as XMP, which QuickTime films hold beside their own few texts. */
const xmpOf = (description: string) => [
  '<?xpacket begin="\uFEFF" id="W5M0MpCehiHzreSzNTczkc9d"?>',
  '<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">',
  `<dc:description><rdf:Alt><rdf:li xml:lang="x-default">${escapeXml(description)}</rdf:li></rdf:Alt></dc:description>`,
  '</rdf:Description></rdf:RDF><?xpacket end="w"?>',
].join('');

/** Where FFmpeg has no field for a description: the container's own way to hold one. */
const DESCRIPTIONS: Readonly<Record<string, (description: string) => string>> = {
  mov: (description) => `xmp=${xmpOf(description)}`,
  // The subject, which says what a file holds.
  avi: (description) => `ISBJ=${description}`,
  wav: (description) => `ISBJ=${description}`,
};

/** MXF has no titles: editors name a clip by its package. */
const packageOf = ({ title }: Readonly<Record<string, string>>, container: string): string[] =>
  (container === 'mxf' && title ? [`material_package_name=${title}`] : []);

/** The texts that a film carries with it. `container`: its kind, such as "mp4". */
export function metadataArgs(metadata: Readonly<Record<string, string>>, container: string): string[] {
  const texts = Object.entries(metadata).filter(([, text]) => text).map(([key, text]) => `${key}=${text}`);
  const description = metadata.description && DESCRIPTIONS[container]?.(metadata.description);
  return [...texts, ...packageOf(metadata, container), ...description ? [description] : []].flatMap((text) => ['-metadata', text]);
}
