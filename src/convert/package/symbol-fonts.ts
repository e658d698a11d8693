/** The signs of symbol fonts. Files name only their places in the font, which mean nothing in any other one. */

/** By their place in the font, from the code in front on. */
const SYMBOL: [first: number, signs: string][] = [
  [0x20, ' !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλµνοπθρστυϖωξψζ{|}∼'],
  [0xa0, '€ϒ′≤/∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑'],
  [0xf1, '⟩∫'],
];
const WINGDINGS: [first: number, signs: string][] = [
  [0x21, '✏✂✁'],
  [0x28, '☎✆✉'],
  [0x41, '✌'],
  [0x43, '👍👎'],
  [0x45, '☜☞☝☟'],
  [0x4a, '☺😐☹'],
  [0x6c, '●'],
  [0x6e, '■☐☐☐☐'],
  [0x75, '◆❖'],
  [0x78, '☒'],
  [0x81, '①②③④⑤⑥⑦⑧⑨⑩'],
  [0x8c, '❶❷❸❹❺❻❼❽❾❿'],
  [0x9f, '•'],
  [0xa1, '○'],
  [0xa7, '•☐'],
  [0xab, '★'],
  [0xd8, '•'],
  [0xdf, '←→↑↓↖↗↙↘←→↑↓↖↗↙↘'],
  [0xef, '⇦⇨⇧⇩'],
  [0xfb, '✗✓☒☒'],
];
const WINGDINGS_2: [first: number, signs: string][] = [
  [0x4f, '✗✓☒☑☒☒'],
  [0xa3, '☐'],
];
const WINGDINGS_3: [first: number, signs: string][] = [[0x70, '▲▼△▽◀▶◁▷']];
const WEBDINGS: [first: number, signs: string][] = [
  [0x61, '✓'],
  [0x63, '☐'],
  [0x72, '✗'],
];
const DINGBATS: [first: number, signs: string][] = [
  [0x21, '✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏❐❑❒▲▼◆❖◗'],
];

const FONTS: [name: RegExp, signs: [first: number, signs: string][]][] = [
  [/^symbol/i, SYMBOL],
  [/^wingdings 2/i, WINGDINGS_2],
  [/^wingdings 3/i, WINGDINGS_3],
  // LibreOffice counts fonts that a file names twice.
  [/^wingdings1?$/i, WINGDINGS],
  [/^webdings/i, WEBDINGS],
  [/dingbats/i, DINGBATS],
];

const signsOf = (font: string) => FONTS.find(([name]) => name.test(font))?.[1];

/** Whether its letters are signs. */
export const isSymbolFont = (font: string): boolean => signsOf(font) !== undefined;

/** Undefined for other fonts, and for ornaments that no text needs. */
export function symbolSign(code: number, font: string): string | undefined {
  const table = signsOf(font) ?? [];
  for (const [first, signs] of table) {
    const sign = Array.from(signs)[(code & 0xff) - first];
    if (sign) return sign;
  }
  return undefined;
}

/** Letters of the font that stand in ordinary text. */
export function withSymbolSigns(text: string, font: string): string {
  return text.replace(/[\uf020-\uf0ff]/g, (letter) => symbolSign(letter.charCodeAt(0), font) ?? letter);
}

/** The same for letters that were typed in such a font: "ü" is a tick in Wingdings. */
export function withTypedSigns(text: string, font: string): string {
  // Most texts are in other fonts, and a document has millions of letters.
  if (!isSymbolFont(font)) return text;
  const signs = text.replace(/[!-~¡-ÿ]/g, (letter) => symbolSign(letter.charCodeAt(0), font) ?? letter);
  return withSymbolSigns(signs, font);
}

/**
 * Bullets are all alike, but for those that say something: whether a task is done, what a price includes and what it
 * doesn't, what speaks for and what against.
 */
export function bulletSign(bullet: string, font: string): string {
  const sign = withTypedSigns(bullet, font).trim();
  if (/^[✓✔]$/.test(sign)) return '✓';
  if (/^[✗✘✕✖]$/.test(sign)) return '✗';
  if (/^[☑☒]$/.test(sign)) return '☒';
  if (/^[☐□▢❏❐❑❒]$/.test(sign)) return '☐';
  return sign === '+' ? sign : '•';
}

const BOXES: Record<string, boolean> = { '☒': true, '☐': false };

/** Whether a bullet is a box to tick, and if so, whether it is ticked. */
export const boxState = (bullet: string): boolean | undefined => BOXES[bullet];
