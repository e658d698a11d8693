/** A file that comes with the program, by the address that the bundler gave it. */

/** `what` begins the sentence that says it can't be loaded. */
export async function readAsset(url: string, what: string): Promise<Uint8Array<ArrayBuffer>> {
  const files = typeof window === 'undefined' ? globalThis.process?.getBuiltinModule('node:fs/promises') : undefined;
  if (files) return new Uint8Array(await files.readFile(url.startsWith('/@fs/') ? url.slice(4) : `.${url}`));
  const response = await fetch(url).catch(() => undefined);
  if (!response?.ok) throw new Error(`${what} ließ sich nicht laden.`);
  return new Uint8Array(await response.arrayBuffer());
}
