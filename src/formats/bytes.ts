/** Bytes and their plain text forms: hexadecimal, Base64 and Latin-1 (one character per byte). */

const HEX_DIGITS = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));

/** Lower-case hexadecimal, two digits per byte. */
export function toHex(bytes: Uint8Array): string {
  let text = '';
  for (const byte of bytes) text += HEX_DIGITS[byte];
  return text;
}

/** Everything that is no hexadecimal digit is dropped first; an odd last digit counts for nothing. */
export function fromHex(text: string): Uint8Array<ArrayBuffer> {
  const digits = text.replace(/[^0-9a-f]/gi, '');
  const bytes = new Uint8Array(digits.length >> 1);
  for (let i = 0; i < bytes.length; i++) bytes[i] = Number.parseInt(digits.slice(2 * i, 2 * i + 2), 16);
  return bytes;
}

export function bytesEqual(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

export function concatBytes(...parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return joinBytes(parts);
}

/** For more parts than a call can take as arguments. */
export function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  let length = 0;
  for (const part of parts) length += part.length;
  const joined = new Uint8Array(length);
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}

/** One character per byte. The platform's own "latin1" decoder gives Windows-1252 instead. */
export function decodeLatin1(bytes: Uint8Array): string {
  // Larger pieces would overflow the stack as arguments.
  const PIECE = 0x8000;
  const pieces: string[] = [];
  for (let i = 0; i < bytes.length; i += PIECE) {
    pieces.push(String.fromCharCode.apply(null, bytes.subarray(i, i + PIECE) as unknown as number[]));
  }
  return pieces.join('');
}

/** One byte per character, which keeps the low eight bits of each. */
export function encodeLatin1(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}

/** Standard Base64 with its "=" fill. */
export function toBase64(bytes: Uint8Array): string {
  return btoa(decodeLatin1(bytes));
}

/** White space is skipped and the "=" fill may be missing; anything else that is no Base64 throws. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return encodeLatin1(atob(text));
}

function standsAt(bytes: Uint8Array, at: number, text: string): boolean {
  for (let i = 0; i < text.length; i++) if (bytes[at + i] !== text.charCodeAt(i)) return false;
  return true;
}

/** Where a Latin-1 text first begins, at or after `from`; -1 when nowhere. */
export function indexOfText(bytes: Uint8Array, text: string, from = 0): number {
  const first = text.charCodeAt(0);
  let at = bytes.indexOf(first, from);
  while (at >= 0 && !standsAt(bytes, at, text)) at = bytes.indexOf(first, at + 1);
  return at;
}

/** Where it last begins, at or before `from`. */
export function lastIndexOfText(bytes: Uint8Array, text: string, from = bytes.length): number {
  const first = text.charCodeAt(0);
  for (let at = from; at >= 0; at--) {
    at = bytes.lastIndexOf(first, at);
    if (at < 0 || standsAt(bytes, at, text)) return at;
  }
  return -1;
}
