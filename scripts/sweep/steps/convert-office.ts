/** Turns an office file into a PDF and looks whether its words and numbers are all there. */

import { strFromU8, unzipSync } from 'fflate';
import { convertToPdf } from '../../../src/convert/convert-to-pdf.ts';
import { ConversionError } from '../../../src/convert/flow-document.ts';
import { parseXml } from '../../../src/formats/xml.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { pageTextItems } from '../../../src/pdf/text/page-text-items.ts';
import { missingNumbers, readSheetSource } from '../sheet-source.ts';
import { type SweepStep, UnreadableFile } from '../step.ts';

/** One word in a hundred may be missing. */
const ALLOWED = 0.01;
/** Long words are cut at the end of narrow lines. */
const CUT_WORD = 10;

/** Where each format keeps what people read, and the elements that hold it. */
const TEXTS: Record<string, { part: RegExp; elements: RegExp }> = {
  docx: { part: /^word\/(document|footnotes|endnotes)\.xml$/, elements: /^t$/ },
  odt: { part: /^content\.xml$/, elements: /^(p|h)$/ },
  ods: { part: /^content\.xml$/, elements: /^p$/ },
  pptx: { part: /^ppt\/slides\/slide\d+\.xml$/, elements: /^t$/ },
  odp: { part: /^content\.xml$/, elements: /^(p|h)$/ },
};

/** Text that the file itself calls deleted, moved away, doubled or not to be shown. */
const NOT_SHOWN = new Set(['del', 'moveFrom', 'Fallback', 'rPh', 'annotation', 'notes', 'tracked-changes']);

/** Slides say so themselves; OpenDocument's slides, sheets and texts say so in their style. */
function isHidden(element: Element): boolean {
  if (element.localName === 'sld') return /^(0|false)$/.test(element.getAttribute('show') ?? '');
  if (!/^(page|table|p|span)$/.test(element.localName)) return false;
  const name = ['draw', 'table', 'text'].map((kind) => element.getAttribute(`${kind}:style-name`)).find(Boolean) ?? '';
  const hiding = ':is([*|visibility="hidden"], [*|display="false"], [*|display="none"])';
  return element.ownerDocument.querySelector(`style[*|name="${CSS.escape(name)}"] > ${hiding}`) !== null;
}

function collectText(element: Element, holders: RegExp, inside: boolean): string {
  if (NOT_SHOWN.has(element.localName) || isHidden(element)) return '';
  const holds = holders.test(element.localName);
  const own = Array.from(element.childNodes, (node) => {
    if (node.nodeType === 3) return inside || holds ? node.nodeValue : '';
    return node.nodeType === 1 ? collectText(node as Element, holders, inside || holds) : '';
  }).join('');
  // Runs of one word follow each other directly; paragraphs and cells don't.
  return /^(p|h|si|tc|table-cell|tab|br|cr|s|line-break|note-citation)$/.test(element.localName) ? ` ${own} ` : own;
}

function sourceText(bytes: Uint8Array, ending: string): string {
  if (ending === 'xlsx')
    return readSheetSource(bytes)
      .strings.map((item) => collectText(item, /^t$/, false))
      .join(' ');
  const { part, elements } = TEXTS[ending];
  const parts = unzipSync(bytes, { filter: ({ name }) => part.test(name) });
  return Object.values(parts)
    .map((xml) => {
      const root = parseXml(strFromU8(xml));
      return root ? collectText(root, elements, false) : '';
    })
    .join(' ');
}

async function pdfText(bytes: Uint8Array): Promise<string> {
  const doc = await openRenderDocument(bytes);
  let text = '';
  for (let number = 1; number <= doc.numPages; number++) {
    const items = await pageTextItems(await doc.getPage(number));
    text += items.map(({ str, hasEOL }) => str + (hasEOL ? '\n' : '')).join('');
    text += '\n';
  }
  await doc.loadingTask.destroy();
  return text;
}

/** Without numbers at their end: marks of notes and powers stand directly behind a word. */
const wordsOf = (text: string) =>
  (text.normalize('NFKC').match(/[\p{L}\p{N}]+/gu) ?? []).map((word) => word.replace(/(?<=\p{L})\p{N}+$/u, ''));

function missingWords(source: string, result: string): string[] {
  const left = new Map<string, number>();
  for (const word of wordsOf(result)) left.set(word, (left.get(word) ?? 0) + 1);
  const joined = wordsOf(result).join('');
  return wordsOf(source).filter((word) => {
    const count = left.get(word) ?? 0;
    left.set(word, count - 1);
    return count <= 0 && !(word.length >= CUT_WORD && joined.includes(word));
  });
}

export const convertStep: SweepStep = {
  name: 'convert to PDF',
  endings: [...Object.keys(TEXTS), 'xlsx'],
  async run({ name, bytes }) {
    const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
    let pdf: Uint8Array;
    try {
      pdf = await convertToPdf(ending, bytes, name);
    } catch (error) {
      // A sentence that says why not; anything else is the program's own fault.
      if (error instanceof ConversionError && !error.message.includes('umwandeln'))
        throw new UnreadableFile(error.message);
      throw error;
    }
    const source = sourceText(bytes, ending);
    const text = await pdfText(pdf);
    const numbers = ending === 'xlsx' ? missingNumbers(readSheetSource(bytes).numbers, text) : [];
    if (numbers.length > 0) throw new Error(`${numbers.length} numbers are missing: ${numbers.slice(0, 8).join(' ')}`);
    const missing = missingWords(source, text);
    const all = wordsOf(source).length;
    if (missing.length <= all * ALLOWED) return;
    const examples = [...new Set(missing)].slice(0, 8).join(' ');
    throw new Error(`${missing.length} of ${all} words are missing: ${examples}`);
  },
};
