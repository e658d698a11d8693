/** Text as the engine reports it, made fit for searching and editing in another program. */

/** The bullets of the Symbol, OpenSymbol and Wingdings fonts, which have no letters of their own. */
const BULLETS: Record<string, string> = { '\uf0b7': '•', '\uf095': '•', '\uf0a7': '▪' };

/** Where TeX's fonts have their ligatures, from code 27 on. */
const TEX_LIGATURES = ['ff', 'fi', 'fl', 'ffi', 'ffl'];

const CODE = /[^\P{Cc}\t\n]/u;

/** Where a text changes between letters and codes that only its own font can show, such as digits without a letter table. */
export function partUnknownLetters(text: string): [start: number, end: number][] {
  if (!CODE.test(text)) return [[0, text.length]];
  const isUnknown = (index: number) => {
    const isLigature = TEX_LIGATURES[text.charCodeAt(index) - 27] && /[a-z]/.test(text[index - 1] + text[index + 1]);
    return CODE.test(text[index]) && !isLigature;
  };
  const starts = Array.from(text, (_, index) => index).filter(
    (index) => index === 0 || isUnknown(index) !== isUnknown(index - 1),
  );
  return starts.map((start, index) => [start, starts[index + 1] ?? text.length]);
}

/** Ligatures become their letters; control codes, which fonts without a letter table give, are dropped. */
export function plainLetters(text: string): string {
  return text
    .replace(/[\ufb00-\ufb06\uf0b7\uf095\uf0a7]/g, (sign) => BULLETS[sign] ?? sign.normalize('NFKC'))
    .replace(/\p{Cc}(?=[a-z])|(?<=[a-z])\p{Cc}/gu, (code) => TEX_LIGATURES[code.charCodeAt(0) - 27] ?? code)
    .replace(/[^\P{Cc}\t\n]/gu, '');
}

/** Some fonts give only the first half of an icon's code, which the engine fills up with zeros: a telephone is a rat. */
const HALF_CODES = /[\ud83c-\ud83e]\udc00/g;

/** False for icons and the like, whose codes mean something only in their own font. */
export function isReadable(text: string): boolean {
  return /[^\s\p{Co}\ufffd]/u.test(plainLetters(text).replace(HALF_CODES, ''));
}
