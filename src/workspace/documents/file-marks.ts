/** What a file's bytes tell without reading the document: the keys that no compression may hide. */

/** `key` begins with a slash, as every name in a PDF does. */
export function containsKey(bytes: Uint8Array, key: string): boolean {
  const wanted = new TextEncoder().encode(key);
  // The capital after the slash is rarer than the slash, so fewer places need a closer look.
  for (let at = bytes.indexOf(wanted[1], 1); at >= 0; at = bytes.indexOf(wanted[1], at + 1)) {
    if (wanted.every((byte, i) => bytes[at - 1 + i] === byte)) return true;
  }
  return false;
}

const signed = new WeakMap<Uint8Array, boolean>();

/** True when the file carries a signature: each names the bytes that it covers. */
export function hasByteRange(bytes: Uint8Array): boolean {
  let answer = signed.get(bytes);
  if (answer === undefined) {
    answer = containsKey(bytes, '/ByteRange');
    signed.set(bytes, answer);
  }
  return answer;
}
