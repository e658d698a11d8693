/** Redacts a word that stands once in the document, and lets qpdf and poppler look for what is left of it. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { toHex } from '../../../src/formats/bytes.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { pdfDocumentCache } from '../../../src/pdf/document-cache.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import type { RedactionReport } from '../../../src/protection/redaction/apply-redactions.ts';
import { searchSensitiveText } from '../../../src/protection/redaction/finding/search-sensitive-text.ts';
import { redactBytes } from '../../../src/protection/redaction/redact-bytes.ts';
import { addRedactionMark } from '../../../src/protection/redaction/redaction-marks.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts, popplerText, unpackedObjects } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

/** Searching longer documents takes long and shows nothing new. */
const MOST_PAGES = 60;
const DPI = 100;

const wordsOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];
const lettersOf = (text: string) => wordsOf(text).join('');

/** The first page's words with their boxes as poppler sees them, in points from the top left of the page as shown. */
async function popplerWords(bytes: Uint8Array): Promise<{ word: string; box: number[] }[]> {
  const { stdout } = await runJudge('pdftotext', ['-bbox', '-cropbox', '-l', '1', 'a.pdf', '-'], { 'a.pdf': bytes });
  const found = stdout.matchAll(/xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">([A-Za-z]{5,})</g);
  return Array.from(found, (match) => ({ word: match[5].toLowerCase(), box: match.slice(1, 5).map(Number) }));
}

/** A word of the first page that both poppler and the program find once, and nowhere inside another. */
async function chooseWord(bytes: Uint8Array, proxy: PDFDocumentProxy) {
  const words = await popplerWords(bytes);
  const all = words.length > 0 ? lettersOf(await popplerText(bytes)) : '';
  const doc = await pdfDocumentCache(bytes);
  const once = words.filter(({ word }) => all.indexOf(word) === all.lastIndexOf(word));
  for (const { word, box } of once.sort((a, b) => b.word.length - a.word.length).slice(0, 3)) {
    const { hits } = await searchSensitiveText({ proxy, doc }, [], [word]);
    if (hits.length === 1 && hits[0].pageNumber === 1) return { word, box, quads: hits[0].quads };
  }
  throw new NotApplicable('no word stands once');
}

/** Along the middle of the box, from one end to the other. */
async function expectBlack(bytes: Uint8Array, box: readonly number[]): Promise<void> {
  const [x1, y1, x2, y2] = box.map((value) => (value * DPI) / 72);
  // Some fonts claim to be higher than five of their letters are wide.
  const line = 1.3 * (x2 - x1) > y2 - y1 ? [x1, (y1 + y2) / 2, x2 - x1, 1] : [(x1 + x2) / 2, y1, 1, y2 - y1];
  const crop = ['-x', '-y', '-W', '-H'].flatMap((name, index) => [name, `${Math.round(line[index])}`]);
  const args = ['-gray', '-cropbox', '-hide-annotations', '-r', `${DPI}`, '-singlefile', ...crop, 'a.pdf', 'a'];
  const pixels = (await runJudge('pdftoppm', args, { 'a.pdf': bytes })).files['a.pgm'];
  const count = Math.round(line[2]) * Math.round(line[3]);
  if (pixels.subarray(-count).some((gray) => gray > 90)) throw new Error("the word's place isn't black");
}

/**
 * Font programs, profiles and the format's own names are full of English words that come from no page. Attachments are
 * left out when the program has said that it doesn't redact them.
 */
function withoutTechnicalWords(unpacked: string, { hasAttachments }: RedactionReport): string {
  const isTechnical = /\/Length1 |\/Subtype \/(Type1C|CIDFontType0C|OpenType)|\/Type \/Font|begincmap|acsp/;
  const files = hasAttachments
    ? Array.from(unpacked.matchAll(/\/EF <<[^>]*?(\d+ 0) R/g), ([, ref]) => `\n${ref} obj\n`)
    : [];
  const isFile = (object: string) =>
    (hasAttachments && object.includes('/Type /EmbeddedFile')) || files.some((start) => object.includes(start));
  const objects = unpacked
    .split(/\nendobj\n(?=\n?(?:%%|\d+ 0 obj|xref))/)
    .slice(0, -1)
    .filter((object) => !isTechnical.test(object) && !isFile(object));
  return objects
    .join('\n')
    .replace(/^%%.*|^(end)?stream$|\s\/[\w.#+-]+/gm, ' ')
    .toLowerCase();
}

interface QpdfJson {
  pages: { contents: string[]; images: { object: string }[] }[];
  qpdf: [unknown, Record<string, { stream?: { data: string } }>];
}

/** The data of every stream, unpacked, and of those among them that only the first page lists as content or picture. */
async function streamsOf(bytes: Uint8Array): Promise<{ all: string[]; firstPage: string[] }> {
  const args = ['--json=2', '--json-key=pages', '--json-key=qpdf', '--json-stream-data=inline', 'a.pdf', 'a.json'];
  const { files } = await runJudge('qpdf', args, { 'a.pdf': bytes });
  const { pages, qpdf }: QpdfJson = JSON.parse(new TextDecoder().decode(files['a.json']));
  const [first, ...others] = pages.map(({ contents, images }) => [...contents, ...images.map(({ object }) => object)]);
  const own = first.filter((ref) => !others.some((refs) => refs.includes(ref)));
  return {
    all: Object.values(qpdf[1]).flatMap(({ stream }) => stream?.data ?? []),
    firstPage: own.flatMap((ref) => qpdf[1][`obj:${ref}`].stream?.data ?? []),
  };
}

async function expectOldStreamsGone(before: Uint8Array, after: Uint8Array): Promise<void> {
  const [old, now] = await Promise.all([streamsOf(before), streamsOf(after)]);
  // Short ones, such as a lone "q", may turn up again by chance.
  const unique = old.firstPage.filter(
    (data) => data.length > 40 && old.all.indexOf(data) === old.all.lastIndexOf(data),
  );
  if (unique.some((data) => now.all.includes(data)))
    throw new Error("the page's old content or pictures are still in the file");
}

async function expectGone(after: Uint8Array, word: string, report: RedactionReport): Promise<void> {
  const isReported = report.stillIn.length > 0;
  const lines = (await popplerText(after, 1)).split('\n');
  if (lines.some((line) => lettersOf(line).includes(word))) throw new Error(`poppler still reads "${word}"`);
  const unpacked = await unpackedObjects(after);
  const hex = toHex(new TextEncoder().encode(word));
  const texts = withoutTechnicalWords(unpacked, report)
    .replaceAll('\0', '')
    .replace(/<[\da-f]+>/g, (digits) => digits.replace(/00(..)/g, '$1'));
  const at = Math.max(
    texts.indexOf(word),
    texts.indexOf(hex),
    texts.indexOf(toHex(new TextEncoder().encode(word[0].toUpperCase() + word.slice(1)))),
  );
  if (at >= 0 && !isReported)
    throw new Error(`"${word}" is still in the file: ${JSON.stringify(texts.slice(at - 60, at + 40))}`);
}

async function expectRestSearchable(before: Uint8Array, after: Uint8Array): Promise<void> {
  const [old, now] = [wordsOf(await popplerText(before, 1)), lettersOf(await popplerText(after, 1))];
  // Programs differ in which signs they read for the glyphs of symbol fonts.
  const missing = old.filter((word) => /^[\p{L}\d]+$/u.test(word) && !now.includes(word));
  // The word itself, and those above and below whose letters its box touches.
  if (missing.length > 8 + 0.05 * old.length)
    throw new Error(`${missing.length} of ${old.length} words can't be found any more: ${missing.slice(0, 8)}`);
}

export const redactStep: SweepStep = {
  name: 'redact a word',
  endings: ['pdf'],
  share: 0.06,
  async run({ bytes }) {
    if ((await lookAtOriginal(bytes)).pageCount > MOST_PAGES) throw new NotApplicable('very long');
    const proxy = await openRenderDocument(bytes);
    const choosing = proxy.isPureXfa ? Promise.reject(new Refused('dynamic XFA form')) : chooseWord(bytes, proxy);
    const { word, box, quads } = await choosing.finally(() => proxy.loadingTask.destroy());
    const marked = await modifyPdf(bytes, (doc) => addRedactionMark(doc, 0, { quads }, { reason: '' }));
    const { bytes: after, report } = await redactBytes(marked, { metadata: true });
    const isReported = report.stillIn.length > 0 || report.hasAttachments;
    await Promise.all([
      expectGone(after, word, report),
      expectOldStreamsGone(bytes, after),
      expectBlack(after, box),
      expectRestSearchable(bytes, after),
      expectQpdfAccepts(after, { original: bytes }),
    ]);
    return isReported ? 'with a notice' : undefined;
  },
};
