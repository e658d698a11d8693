/** The fonts of a page as the engine has taken them in. */

import { AnnotationMode, type PDFPageProxy } from 'pdfjs-dist';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { EngineFont } from './export-fonts.ts';

/** The fonts of a page are there once it was drawn. One that failed to load is an error's text. */
export function fontObjectOf(page: PDFPageProxy, fontId: string): EngineFont | undefined {
  const object: unknown = page.commonObjs.has(fontId) ? page.commonObjs.get(fontId) : undefined;
  return object && typeof object === 'object' && !(object instanceof Error) ? object : undefined;
}

/** In milliseconds. */
const LONGEST_FONT_WAIT = 2000;

/** The fonts of a page by the engine's names for them. */
export async function readFonts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Map<string, EngineFont>> {
  const used = [...new Set(items.map(({ fontName }) => fontName))];
  await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  // The browser still has to take the fonts in; one that it never reports is no reason to wait for long.
  const loaded = used.map((id) => new Promise((done) => page.commonObjs.get(id, done)));
  await Promise.race([Promise.all(loaded), new Promise((done) => setTimeout(done, LONGEST_FONT_WAIT))]);
  return new Map(used.map((id) => [id, fontObjectOf(page, id) ?? {}] as const));
}
