/** Exports the first page in every format that holds text and looks whether its words are there. */

import { strFromU8, unzipSync } from 'fflate';
import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-dist';
import { withEngineDocument } from '../../../src/export/export-job.ts';
import { exportPages, type PageExportOptions, type PageFormat } from '../../../src/export/export-pages.ts';
import { parseXml } from '../../../src/formats/xml.ts';
import { ANNOT_FLAGS } from '../../../src/pdf/annotations/annotation-look.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { runningLinesFor } from '../../../src/pdf/text/page-blocks.ts';
import { pageTextItems } from '../../../src/pdf/text/page-text-items.ts';
import { runningLineKey } from '../../../src/pdf/text/running-lines.ts';
import { groupTextLines } from '../../../src/pdf/text/text-lines.ts';
import { removeHiddenLayers } from '../../../src/protection/sanitising/remove-hidden-layers.ts';
import { lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

/** Two words in a hundred may be missing. */
const ALLOWED = 0.02;

/** Which of the page's lines a format promises to hold. */
type Promised = 'all' | 'visible' | 'body' | 'upright';

/**
 * Each entry names a format, the lines it is held to and its options. docx is tried twice: with
 * the flow layout it is held to the body only, without options to all visible lines.
 */
const FORMATS: [PageFormat, Promised, Partial<PageExportOptions>?][] = [
  ['txt', 'all'],
  ['html', 'body'],
  ['rtf', 'body'],
  ['odt', 'body'],
  ['docx', 'body', { wordLayout: 'flow' }],
  ['xlsx', 'upright', { sheets: 'pages' }],
  ['docx', 'visible'],
  ['pptx', 'visible'],
];

async function textOfFile(blob: Blob, format: PageFormat): Promise<string> {
  if (format === 'txt') return blob.text();
  if (format === 'html') return new DOMParser().parseFromString(await blob.text(), 'text/html').body.textContent;
  if (format === 'rtf') return (await blob.text()).replace(/\\u(-?\d+)\?/g, (_, code) => String.fromCharCode(code));
  const parts = unzipSync(new Uint8Array(await blob.arrayBuffer()), {
    // Only the part with the page's text is unpacked: content.xml at the top level, or a name
    // ending in document.xml, slide1.xml or sheet1.xml. slide11.xml doesn't match.
    filter: ({ name }) => /(^content|document|slide1|sheet1)\.xml$/.test(name),
  });
  const root = parseXml(strFromU8(Object.values(parts)[0]));
  if (!root) throw new Error(`${format}: the XML is not well-formed`);
  // Only the elements that hold text: drawings have their places as content too.
  return Array.from(root.querySelectorAll(format === 'odt' ? 'p, h' : 't'), (text) => text.textContent).join('');
}

/** Without numbers, which spreadsheets write their own way. */
const wordsOf = (text: string): string[] => text.normalize('NFKC').match(/\p{L}{2,}/gu) ?? [];

/** Invisible and clipping text rightly stays in the picture, and can't be told apart from the rest here. */
async function hasUnpaintedText(page: PDFPageProxy): Promise<boolean> {
  // Annotations are left out, so that only the page's own text operators count. Modes from 3
  // upwards make text invisible or add it to the clipping path.
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  return fnArray.some((operator, index) => operator === OPS.setTextRenderingMode && argsArray[index][0] >= 3);
}

/** What the page's text fields and text boxes show, as the engine reads it from their drawings. */
async function annotationLines(page: PDFPageProxy): Promise<{ text: string }[]> {
  // The flags are bits of one number, so an annotation with either of these two set is not shown,
  // whatever else is set.
  const isShown = ({ annotationFlags }: { annotationFlags: number }) =>
    !(annotationFlags & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView));
  // Password fields are left out, and an annotation without textContent adds no line.
  return (await page.getAnnotations())
    .filter((annot) => isShown(annot) && (annot.subtype === 'FreeText' || annot.fieldType === 'Tx') && !annot.password)
    .flatMap(({ textContent = [] }) => textContent.map((text: string) => ({ text })));
}

function promisedLines(bytes: Uint8Array): Promise<Record<Promised, { text: string }[]> | undefined> {
  return withEngineDocument({ bytes }, async (proxy) => {
    // A dynamic form has no lines to promise. The caller goes on with undefined, so that the
    // export itself can refuse the file.
    if (proxy.isPureXfa) return undefined;
    const page = await proxy.getPage(1);
    const own = groupTextLines(await pageTextItems(page));
    const all = [...own, ...(await annotationLines(page))];
    const running = await runningLinesFor(proxy);
    const angle = (page.rotate * Math.PI) / 180;
    // The product is the cosine of the angle between the line and the reading direction of the
    // page as shown. With a rotation of 90, a line running along [0, 1] gives 1 and is upright;
    // the small tolerance only absorbs rounding.
    const upright = own.filter(({ dir }) => dir[0] * Math.cos(angle) + dir[1] * Math.sin(angle) > 1 - 1e-9);
    // The body is promised only if more than half of the page's own lines are upright: with two of
    // four it is empty, with three of four it holds those three, less the running lines.
    const body = upright.length > own.length / 2 ? upright.filter((line) => !running.has(runningLineKey(line))) : [];
    // One use of an unpainted mode empties the whole promise, as the lines concerned can't be
    // singled out.
    return { all, upright, body, visible: (await hasUnpaintedText(page)) ? [] : all };
  });
}

export const exportTextStep: SweepStep = {
  name: 'export the text',
  endings: ['pdf'],
  share: 0.04,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const job = { bytes, baseName: 'Sweep', pageNumbers: [1] };
    // The expected words are read without hidden layers, while the job exports the original bytes,
    // so text on such layers isn't demanded. If the removal fails, the file is read as it is.
    const withoutHidden = await modifyPdf(bytes, removeHiddenLayers).catch(() => bytes);
    const lines = await promisedLines(withoutHidden);
    // Only an empty list ends the step here; undefined, for a dynamic form, passes on to the
    // export.
    if (lines?.all.length === 0) throw new NotApplicable('no text on the first page');
    for (const [format, promised, options] of FORMATS) {
      const { blob } = await exportPages(job, format, options).catch((error) => {
        throw /XFA/.test(error.message) ? new Refused(error.message) : error;
      });
      // Everything but letters is removed, so a word split by a hyphen or line end is still found:
      // "Ver-" and "ein" become "Verein". The price is that a word also counts as present when it
      // only occurs inside others.
      const letters = (await textOfFile(blob, format)).normalize('NFKC').replace(/\P{L}/gu, '');
      const words = lines?.[promised].flatMap(({ text }) => wordsOf(text)) ?? [];
      const missing = words.filter((word) => !letters.includes(word));
      // Of 100 words two may be missing, of 49 none, as 0.98 is below one. With nothing promised,
      // 0 <= 0 holds and the format passes once its file could be read.
      if (missing.length <= words.length * ALLOWED) continue;
      throw new Error(
        `${format} (${promised}): ${missing.length} of ${words.length} words are missing: ${missing.slice(0, 8).join(' ')}`,
      );
    }
  },
};
