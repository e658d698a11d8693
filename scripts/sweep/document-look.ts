/** What a person sees of a document: its pages, their text and a small picture of each. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { openRenderDocument } from '../../src/pdf/render-document.ts';
import { pageTextItems } from '../../src/pdf/text/page-text-items.ts';
import { UnreadableFile } from './step.ts';

interface PageLook {
  text: string;
  /** Colour values of the small picture; null when the page can't be drawn, absent when it wasn't tried. */
  picture?: Uint8ClampedArray | null;
}

export interface DocumentLook {
  pageCount: number;
  /** What stands beside the pages, each part as one text. */
  parts: Record<string, string>;
  /** By page number. */
  pages: Map<number, PageLook>;
}

const PICTURE_WIDTH = 120;
/** Text that lies exactly between two pixels is drawn on one or the other, as the machine's load has it. */
const OFF_THE_GRID = 0.013;
/** Long documents repeat themselves: these and the last page are enough. */
const FIRST_PAGES = 3;

async function drawPage(page: PDFPageProxy): Promise<Uint8ClampedArray | null> {
  const scale = PICTURE_WIDTH / page.getViewport({ scale: 1 }).width;
  const viewport = page.getViewport({ scale, offsetY: OFF_THE_GRID });
  const canvas = document.createElement('canvas');
  canvas.width = PICTURE_WIDTH;
  canvas.height = Math.min(600, Math.max(1, Math.round(viewport.height)));
  try {
    await page.render({ canvas, viewport }).promise;
    return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data;
  } catch {
    return null;
  }
}

/** Bytes and object numbers say nothing to a person; everything else must stay. */
function asText(value: unknown): string {
  return JSON.stringify(value, (key, part) => {
    if (part instanceof Map) return [...part];
    if (part instanceof Uint8Array) return part.length;
    return key === 'id' || key.endsWith('Id') ? undefined : part;
  });
}

async function readParts(doc: PDFDocumentProxy): Promise<Record<string, string>> {
  const layers = await doc.getOptionalContentConfig();
  const readers: Record<string, Promise<unknown>> = {
    bookmarks: doc.getOutline(),
    attachments: doc.getAttachments(),
    'page labels': doc.getPageLabels(),
    'form fields': doc.getFieldObjects(),
    scripts: doc.getJSActions(),
    'tag marks': doc.getMarkInfo(),
    'first page’s tags': doc.getPage(1).then((page) => page.getStructTree()),
    'first page’s notes': doc.getPage(1).then((page) => page.getAnnotations()),
    layers: Promise.resolve([...layers].map(([, group]) => [group.name, group.visible])),
  };
  const texts = Object.entries(readers).map(async ([name, reader]) => [name, asText(await reader.catch(String))]);
  return Object.fromEntries(await Promise.all(texts));
}

export interface LookOptions {
  password?: string;
  /** Drawing takes much longer than all the rest: a later step is content with the first page. */
  onlyFirstPicture?: boolean;
}

async function lookAtPages(doc: PDFDocumentProxy, onlyFirstPicture: boolean): Promise<DocumentLook> {
  const pages = new Map<number, PageLook>();
  for (let number = 1; number <= doc.numPages; number++) {
    if (number > FIRST_PAGES && number < doc.numPages) continue;
    const page = await doc.getPage(number);
    const items = await pageTextItems(page);
    const picture = number > 1 && onlyFirstPicture ? undefined : await drawPage(page);
    pages.set(number, { text: items.map(({ str }) => str).join('\n'), picture });
  }
  return { pageCount: doc.numPages, parts: await readParts(doc), pages };
}

export async function lookAt(bytes: Uint8Array, options: LookOptions = {}): Promise<DocumentLook> {
  const { password, onlyFirstPicture = false } = options;
  const doc = await openRenderDocument(bytes, { password });
  try {
    return await lookAtPages(doc, onlyFirstPicture);
  } finally {
    await doc.loadingTask.destroy();
  }
}

const originals = new WeakMap<Uint8Array, Promise<DocumentLook>>();

/** The file as it was; an `UnreadableFile` when the rendering engine can't open it. */
export function lookAtOriginal(bytes: Uint8Array): Promise<DocumentLook> {
  let look = originals.get(bytes);
  if (!look) {
    look = lookAt(bytes).catch((error) => {
      throw new UnreadableFile(error instanceof Error ? error.message : String(error));
    });
    originals.set(bytes, look);
  }
  return look;
}

/** The share of colour values that clearly differ. */
function pictureDifference(a: PageLook['picture'], b: PageLook['picture']): number {
  if (a === undefined || b === undefined) return 0;
  if (!a || !b) return a === b ? 0 : 1;
  if (a.length !== b.length) return 1;
  let different = 0;
  for (let index = 0; index < a.length; index++) if (Math.abs(a[index] - b[index]) > 24) different++;
  return different / a.length;
}

/** Fails with the first thing that is no longer as it was. */
export function expectSameLook(before: DocumentLook, after: DocumentLook, tolerance?: number): void {
  if (before.pageCount !== after.pageCount) throw new Error(`${before.pageCount} pages became ${after.pageCount}`);
  for (const [name, part] of Object.entries(before.parts)) {
    if (part !== after.parts[name]) throw new Error(`the ${name} changed`);
  }
  for (const number of before.pages.keys()) expectSamePage(before, number, after, number, tolerance);
}

/** For a page that has moved. `tolerance` is the share of its picture that may differ. */
export function expectSamePage(
  before: DocumentLook,
  number: number,
  after: DocumentLook,
  numberAfter: number,
  tolerance = 0.001,
): void {
  const [page, now] = [before.pages.get(number)!, after.pages.get(numberAfter)!];
  if (page.text !== now.text) throw new Error(`the text of page ${number} changed`);
  const difference = pictureDifference(page.picture, now.picture);
  if (difference > tolerance) {
    throw new Error(`page ${number} looks different in ${(difference * 100).toFixed(1)} % of its picture`);
  }
}
