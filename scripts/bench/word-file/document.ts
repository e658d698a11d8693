/** A Word file of 100 pages: chapters with headings, running text, numbered lists and a table each. */

import { strToU8, zipSync } from 'fflate';

const CHAPTERS = 25;
const SECTIONS = 3;
const SYLLABLES = 'ver trag lei stung frist kün di gung schrift lich über ga be haf an la ge zah lung mit'.split(' ');
/** As many as a long contract has, so that remembering words helps no more than it does there. */
const DISTINCT_WORDS = 6000;

const NAMESPACE = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';

let seed = 1;

/** The same text in every run of the measurement. As in a language, few words are frequent and most are rare. */
function word(): string {
  seed = (seed * 48271) % 2147483647;
  const rank = Math.floor(DISTINCT_WORDS ** (seed / 2147483647));
  return Array.from(rank.toString(SYLLABLES.length), (digit) => SYLLABLES[Number.parseInt(digit, 36)]).join('');
}

const sentence = (words: number) => `${Array.from({ length: words }, word).join(' ')}.`;

const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
const paragraph = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
const heading = (text: string, level: number) => paragraph(run(text), `<w:pStyle w:val="H${level}"/>`);
const item = (text: string) => paragraph(run(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>');

function table(rows: number): string {
  const cell = () => `<w:tc>${paragraph(run(sentence(4)))}</w:tc>`;
  const row = () => `<w:tr>${[0, 1, 2, 3].map(cell).join('')}</w:tr>`;
  return `<w:tbl>${Array.from({ length: rows }, row).join('')}</w:tbl>`;
}

export function wordFile(): Uint8Array {
  seed = 1;
  const chapters = Array.from({ length: CHAPTERS }, (_, chapter) => {
    const sections = Array.from({ length: SECTIONS }, (_, section) =>
      [
        heading(`Abschnitt ${section + 1}`, 2),
        ...[1, 2, 3].map(() => paragraph(run(sentence(110)) + run(sentence(8), '<w:b/>') + run(sentence(30)))),
        ...[1, 2, 3, 4].map(() => item(sentence(14))),
      ].join(''),
    );
    return heading(`Kapitel ${chapter + 1}`, 1) + sections.join('') + table(12);
  });
  const style = (level: number) =>
    `<w:style w:type="paragraph" w:styleId="H${level}"><w:name w:val="heading ${level}"/></w:style>`;
  const numbering = '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl>';
  return zipSync({
    'word/document.xml': strToU8(`<w:document ${NAMESPACE}><w:body>${chapters.join('')}</w:body></w:document>`),
    'word/styles.xml': strToU8(`<w:styles ${NAMESPACE}>${style(1)}${style(2)}</w:styles>`),
    'word/numbering.xml': strToU8(
      `<w:numbering ${NAMESPACE}><w:abstractNum w:abstractNumId="0">${numbering}</w:abstractNum>` +
        '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>',
    ),
  });
}
