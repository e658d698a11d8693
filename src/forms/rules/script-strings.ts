/** Texts as they stand in the scripts of form fields. */

export const JS_STRING_PATTERN = String.raw`"(?:[^"\\]|\\[^])*"`;

export function jsLiteral(text: string): string {
  return JSON.stringify(text);
}

/** Takes a text in double or single quotes. Other programs also write escapes that JSON lacks, such as `\x80` and `\u24`. */
export function unquoteJsString(quoted: string): string {
  const inner = quoted.slice(1, -1);
  if (quoted.startsWith("'")) return inner;
  return inner.replace(/\\(?:u([\da-fA-F]{2,4})|x([\da-fA-F]{2})|([\s\S]))/g, (sequence, long, short, letter) => {
    if (!letter) return String.fromCharCode(Number.parseInt(long ?? short, 16));
    return 'bfnrt'.includes(letter) ? JSON.parse(`"${sequence}"`) : letter;
  });
}
