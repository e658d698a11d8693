/** Text as the engine reports it, made fit for searching and editing in another program. */

/** The bullets of the Symbol and Wingdings fonts, which have no letters of their own. */
const BULLETS: Record<string, string> = { '\uf0b7': '•', '\uf0a7': '▪' };

/** Ligatures become their letters; control codes, which fonts without a letter table give, are dropped. */
export function plainLetters(text: string): string {
  return text
    .replace(/[\ufb00-\ufb06\uf0b7\uf0a7]/g, (sign) => BULLETS[sign] ?? sign.normalize('NFKC'))
    .replace(/[^\P{Cc}\t\n]/gu, '');
}

/** False for icons and the like, whose codes mean something only in their own font. */
export function isReadable(text: string): boolean {
  return /[^\s\p{Co}\ufffd]/u.test(plainLetters(text));
}
