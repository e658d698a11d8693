/** The fonts of a page as the engine has taken them in. */

import { AnnotationMode, type PDFPageProxy } from 'pdfjs-dist';
import { loadedFont, waitForFonts } from '../../../pdf/text/loaded-fonts.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import type { EngineFont } from './export-fonts.ts';

/** The fonts of a page by the engine's names for them. */
export async function readFonts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Map<string, EngineFont>> {
  const used = [...new Set(items.map(({ fontName }) => fontName))];
  await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  await waitForFonts(page, used);
  return new Map(used.map((id) => [id, loadedFont<EngineFont>(page, id) ?? {}] as const));
}
