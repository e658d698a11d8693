/** A Word file of 100 pages: chapters with headings, running text, numbered lists and a table each. */

import { strToU8, zipSync } from 'fflate';

const CHAPTERS = 25;
const SECTIONS = 3;
const WORDS =
  'Vertrag Leistung Vergütung Frist Kündigung schriftlich Übergabe Haftung Anlage Zahlung gemäß und oder nicht durch mit';

const NAMESPACE = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';

/** The same text in every run of the measurement. */
function sentence(words: number, seed: number): string {
  const list = WORDS.split(' ');
  return `${Array.from({ length: words }, (_, at) => list[(at * 7 + seed * 3 + at * at) % list.length]).join(' ')}.`;
}

const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
const paragraph = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
const heading = (text: string, level: number) => paragraph(run(text), `<w:pStyle w:val="H${level}"/>`);
const item = (text: string) => paragraph(run(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>');

function table(rows: number): string {
  const cell = (seed: number) => `<w:tc>${paragraph(run(sentence(4, seed)))}</w:tc>`;
  const row = (_: unknown, at: number) => `<w:tr>${[0, 1, 2, 3].map((column) => cell(at + column)).join('')}</w:tr>`;
  return `<w:tbl>${Array.from({ length: rows }, row).join('')}</w:tbl>`;
}

export function wordFile(): Uint8Array {
  const chapters = Array.from({ length: CHAPTERS }, (_, chapter) => {
    const sections = Array.from({ length: SECTIONS }, (_, section) =>
      [
        heading(`Abschnitt ${section + 1}`, 2),
        ...[1, 2, 3].map((at) =>
          paragraph(run(sentence(110, at)) + run(sentence(8, at), '<w:b/>') + run(sentence(30, at))),
        ),
        ...[1, 2, 3, 4].map((at) => item(sentence(14, at))),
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
