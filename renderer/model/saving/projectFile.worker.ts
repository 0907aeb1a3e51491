/** A piece of compact JSON text, answered with an empty text, or what to make of the whole, answered with the result. */
export type ProjectFileRequest = string | { journal?: { name: string; path: string | null } };

let compact = '';

function finish({ journal }: Exclude<ProjectFileRequest, string>): string {
  const project = JSON.stringify(JSON.parse(compact), null, 2);
  return journal ? JSON.stringify({ ...journal, project }) : project;
}

self.onmessage = ({ data }: MessageEvent<ProjectFileRequest>) => {
  if (typeof data === 'string') compact += data;
  self.postMessage(typeof data === 'string' ? '' : finish(data));
};
