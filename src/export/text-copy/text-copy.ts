/** The engine tells less text than a page shows, and also what lies on hidden layers. Exports of text read a copy with neither fault. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { readOwnTexts } from '../../editing/own-text/own-text.ts';
import { fieldRects } from '../../forms/fields/field-style.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { isScanWithoutText } from '../../pdf/content/stamped-scans.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { type Barriers, findRulings, type RulingLine } from '../../pdf/text/tables/rulings.ts';
import { removeHiddenLayers } from '../../protection/sanitising/remove-hidden-layers.ts';
import { type ExportJob, withDrawnDocument, withEngineDocument } from '../export-job.ts';
import { redRuns } from '../text/red-numbers.ts';
import { drawAnnotationText } from './annotation-text.ts';
import { partTextByColor } from './color-changes.ts';
import { nameCoveredPlaces } from './covered-places.ts';
import { partCutOffCells } from './cut-off-cells.ts';
import { showSoftHyphens } from './soft-hyphens.ts';
import { moveStampsAside } from './stamps-aside.ts';
import { moveTypedAside } from './typed-aside.ts';

/** Only for keeping the texts of table cells apart, so an export goes on without them. */
export function rulingsOrNone(doc: PDFDocument, pageNumber: number, fields?: Rect[]): Barriers | undefined {
  try {
    return findRulings(doc, pageNumber - 1, fields);
  } catch (error) {
    console.warn(error);
  }
}

/** What a page draws in red, as spreadsheets show a minus; an export goes on without knowing it. */
function redRunsOrNone(doc: PDFDocument, pageNumber: number): TextRun[] {
  try {
    return redRuns(readPageRuns(doc, doc.getPage(pageNumber - 1)).runs);
  } catch (error) {
    console.warn(error);
    return [];
  }
}

/** Where the texts of close columns meet, by page number. */
type SeamsByPage = ReadonlyMap<number, RulingLine[]>;

type UseCopy<Result> = (proxy: PDFDocumentProxy, seams: SeamsByPage) => Promise<Result>;

interface TextCopy {
  /** The job's bytes, loaded for this export alone. */
  doc: PDFDocument;
  /** No text item is to have two colours. */
  byColor?: boolean;
}

/** Changes `doc`. Most documents need no change, and `use` then gets `proxy` itself. */
export async function withTextCopy<Result>(
  proxy: PDFDocumentProxy,
  { pageNumbers, signal }: ExportJob,
  { doc, byColor }: TextCopy,
  use: UseCopy<Result>,
): Promise<Result> {
  const numbers = [...new Set(pageNumbers)];
  const pages = numbers.map((pageNumber) => doc.getPage(pageNumber - 1));
  if (!byColor) await moveStampsAside(doc, proxy, pageNumbers);
  const asShown = [
    !byColor && (await moveTypedAside(doc, proxy, pageNumbers)),
    // Nobody expects what the page doesn't show in a file made from it.
    removeHiddenLayers(doc) > 0,
    await drawAnnotationText(doc, pages, signal),
    await showSoftHyphens(doc),
  ];
  const { isChanged, seams } = await partCutOffCells(doc, pages, { signal, keepsLook: byColor });
  const changes = [
    ...asShown,
    isChanged,
    // With the look of the page, its picture shows them.
    byColor ? await partTextByColor(doc, pages, signal) : await nameCoveredPlaces(doc, pages, signal),
  ];
  const withSeams = (copy: PDFDocumentProxy) =>
    use(copy, new Map(numbers.map((number, index) => [number, seams[index]])));
  return changes.includes(true)
    ? withEngineDocument({ bytes: await savePdf(doc), xfa: false }, withSeams)
    : withSeams(proxy);
}

/** The lines of a page that keep texts apart; undefined where they can't be read. */
type RulingsOf = (pageNumber: number) => Barriers | undefined;

interface PageSources {
  rulingsOf?: RulingsOf;
  /** The texts of a page that are red. */
  redRunsOf?: (pageNumber: number) => readonly TextRun[];
  /** The document without what was written into its pages here. */
  own?: PDFDocumentProxy;
  /** The letters of the texts that people have put on the pages themselves, by page number. They end its content. */
  typed?: ReadonlyMap<number, string>;
  /** The numbers of the pages whose own text is only in a picture, whatever was written onto them. */
  scans?: ReadonlySet<number>;
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '');

/** For exports that only read: a file that can be shown but not changed still gives the text of its pages. */
export function withAllText<Result>(
  asked: ExportJob,
  use: (proxy: PDFDocumentProxy, sources: PageSources) => Promise<Result>,
): Promise<Result> {
  return withDrawnDocument(asked, async (proxy, job) => {
    const doc = await loadPdf(job.bytes, job.password).catch((error) => {
      if (!(error instanceof PdfError)) throw error;
    });
    if (doc?.getPageCount() !== proxy.numPages) return use(proxy, {});
    // The copy has none.
    const fields = new Map(job.pageNumbers.map((number) => [number, fieldRects(doc.getPage(number - 1))]));
    const typedOn = (number: number) => readOwnTexts(doc, number - 1).map(({ text }) => withoutBlanks(text));
    const typed = new Map(job.pageNumbers.map((number) => [number, typedOn(number).join('')]));
    const scans = new Set(job.pageNumbers.filter((number) => isScanWithoutText(doc, doc.getPage(number - 1))));
    const rulingsOf = (pageNumber: number) => rulingsOrNone(doc, pageNumber, fields.get(pageNumber));
    const redRunsOf = (pageNumber: number) => redRunsOrNone(doc, pageNumber);
    return withTextCopy(proxy, job, { doc }, (copy) => use(copy, { rulingsOf, redRunsOf, own: proxy, typed, scans }));
  });
}
