/**
 * Signs that the engine doesn't know, or takes for others that look alike, where what stands around them tells which they
 * are: "Ø 8 mm" becomes "@ 8 mm", the diagnosis "I10.90" a number, and the second line of an e-mail
 * address begins with a bracket. "12,– €" loses its dash. In some typefaces "§ 5 Abs. 2" becomes "$ 5 Abs. 2".
 */

import { DOUBTFUL, type RecognizedLine } from './words.ts';

type Reading = RecognizedLine['words'][number];

/** The word, what stands in its place, and the two words behind it or one on the page. */
const MISREAD: readonly { word: RegExp; instead: string; next?: RegExp; onPage?: RegExp }[] = [
  { word: /^@$/, instead: 'Ø', next: /^\d/ },
  { word: /^((?:\p{L}+\.?-)*(?:Id)?)N[ec®:]$/u, instead: '$1Nr.', next: /^\p{Lu}{0,3}[-/]?\d/u },
  { word: /^([([]?)[$8S]$/, instead: '$1§', next: /^\d{1,4}\p{Ll}? (?:Abs|Satz|Nr|\p{Lu}\p{L}*[BGO]\b)/u },
  { word: /^0$/, instead: 'O', next: /^\d{1,5}\/\d\d(?!\d)/, onPage: /^(?:Az|Aktenz|Geschäfts-?[nz]|Landger)/i },
  { word: /(?<=^\(?(?=[IVXil]{3}|[VX]l)[IVX][IVXil]*)[il](?=[IVXil]*[).,;:]*$)/g, instead: 'I' },
  { word: /^(\d{1,3}(?:\.?\d{3})*)(?:[.,]|[.,]?[-–—]+)$/, instead: '$1,–', next: /^€(?! ?\d)/ },
  { word: /^I?LE\.$/, instead: 'I.E.', onPage: /^(?:[mµ]g|I\.E\.)$/ },
  { word: /HbA[Il|]c/, instead: 'HbA1c' },
  { word: /^((?:[mµnpkM]?(?:g|mol|U|IU|kat)|[km]?Wh|€|EUR|ct)\/)[1I|](?=[.,;:)]*$)/, instead: '$1l' },
  { word: /^\(@(?=[^()]*[.-][^()]*$)/, instead: '@' },
  { word: /^(\(?)[1l|](\d\d\.\d{1,2}\D*)$/, instead: '$1I$2', onPage: /^\(?[A-HJ-Z]\d\d\.\d|^(?:ICD|Diagnose)/ },
  { word: /(?<!\d)%(?=-[\d½%]+-)|(?<=-[\d½%]+-)%/g, instead: '½' },
];

function mend(word: Reading, text: string): void {
  if (text !== word.text) Object.assign(word, { text, confidence: Math.min(word.confidence, DOUBTFUL) });
}

/** Of its height: the room behind a word from which on the next one stands in another cell. */
const OTHER_CELL = 0.8;

/** What stands in another cell or line is parted by a tab. */
function joined(words: readonly Reading[]): string {
  const parts = words.map(({ text, bbox }, index) => {
    const gap = index > 0 ? bbox.x0 - words[index - 1].bbox.x1 : 0;
    const isOther = gap > OTHER_CELL * (bbox.y1 - bbox.y0) || gap < bbox.y0 - bbox.y1;
    return `${index === 0 ? '' : isOther ? '\t' : ' '}${text.trim()}`;
  });
  return parts.join('');
}

/** Mends the words in place, and has them reviewed. */
export function mendByContext(lines: readonly RecognizedLine[]): void {
  const texts = lines.flatMap(({ words }) => words.map(({ text }) => text.trim()));
  const rules = MISREAD.filter(({ onPage }) => !onPage || texts.some((text) => onPage.test(text)));
  for (const [at, { words }] of lines.entries()) {
    const further = [...words, ...(lines[at + 1]?.words.slice(0, 2) ?? [])];
    for (const [index, word] of words.entries()) {
      const following = joined(further.slice(index + 1, index + 3));
      for (const { word: misread, instead, next } of rules)
        if (!next || next.test(following)) mend(word, word.text.trim().replace(misread, instead));
    }
  }
}
