/** Texts that TeX encodes in ways of its own. Without the object library, since the page view needs them too. */

/** TeX writes the names of options as if they were strings: "\376\377\000j\000a" for "ja". */
export function readableName(name: string): string {
  if (!name.startsWith('\\376\\377')) return name;
  const bytes = name.replace(/\\([0-3][0-7]{2})/g, (_, octal) => String.fromCharCode(Number.parseInt(octal, 8)));
  return bytes
    .slice(2)
    .replace(/([\s\S])([\s\S])/g, (_, high, low) => String.fromCharCode(256 * high.charCodeAt(0) + low.charCodeAt(0)));
}

/** TeX encodes the preset entry of a list twice: what is decoded once still begins with a byte-order mark. */
export function withoutSecondEncoding(text: string): string {
  if (!text.startsWith('\ufeff')) return text;
  const bytes = Array.from({ length: text.length - 1 }, (_, at) => text.charCodeAt(at + 1)).flatMap((code) => [
    code >> 8,
    code & 0xff,
  ]);
  return String.fromCharCode(...bytes.filter((byte) => byte > 0));
}
