/** Texts that TeX encodes in ways of its own. Without the object library, since the page view needs them too. */

/** TeX writes the names of options as if they were strings: "\376\377\000j\000a" for "ja". */
export function readableName(name: string): string {
  if (!name.startsWith('\\376\\377')) return name;
  const bytes = name.replace(/\\([0-3][0-7]{2})/g, (_, octal) => String.fromCharCode(Number.parseInt(octal, 8)));
  return bytes
    .slice(2)
    .replace(/([\s\S])([\s\S])/g, (_, high, low) => String.fromCharCode(256 * high.charCodeAt(0) + low.charCodeAt(0)));
}

/**
 * TeX encodes the preset entry of a list twice: every letter has two bytes, of which the second, unless it was escaped, has
 * got two itself. Undefined for any other text.
 */
export function readEncodedTwice(bytes: Uint8Array): string | undefined {
  const [BOM_HIGH, BOM_LOW] = [0xfe, 0xff];
  if (![BOM_HIGH, BOM_LOW, BOM_HIGH, BOM_LOW].every((byte, at) => bytes[at] === byte)) return undefined;
  const codes: number[] = [];
  for (let at = 4; at + 1 < bytes.length; at += 2) {
    const high = bytes[at];
    if (bytes[at + 1] === 0) at++;
    codes.push(256 * high + bytes[at + 1]);
  }
  return String.fromCharCode(...codes);
}
