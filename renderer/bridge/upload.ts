/** Sends bytes to the main process, which waits for them under this name. Whoever wants no more of them hangs up. */
export async function upload(name: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
  await fetch(`/upload/${name}`, { method: 'POST', body: bytes }).catch(() => undefined);
}
