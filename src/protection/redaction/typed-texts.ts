/** What people have typed onto a page stands in form fields and text boxes; the page's own text doesn't have it. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { normalizeRect } from '../../pdf/geometry/rect.ts';

/** As the engine reports it. */
interface EngineAnnotation {
  id: string;
  subtype: string;
  rect: number[] | null;
  /** "Tx" for text, "Ch" for choices. */
  fieldType?: string;
  fieldValue?: string | string[] | null;
  /** What choices are called, where the value is only a code. */
  options?: { exportValue: string; displayValue: string }[];
  contentsObj?: { str: string };
  /** The lines of its picture. */
  textContent?: string[];
}

export interface TypedText {
  id: string;
  text: string;
  /** Around the whole field: marking it removes the field. */
  quad: Quad;
}

/** With what was entered since the document was last changed. */
export async function typedTexts(proxy: PDFDocumentProxy, page: PDFPageProxy): Promise<TypedText[]> {
  const annotations: EngineAnnotation[] = page.isPureXfa ? [] : await page.getAnnotations();
  return annotations.flatMap(({ id, subtype, rect, fieldType = '', fieldValue, options, contentsObj, textContent }) => {
    const { value: entered } = (proxy.annotationStorage.getRawValue(id) ?? {}) as { value?: unknown };
    const isField = subtype === 'Widget' && ['Tx', 'Ch'].includes(fieldType);
    const typed = isField ? (entered ?? fieldValue) : subtype === 'FreeText' && (contentsObj?.str || textContent);
    const parts = [typed].flat().filter((part) => typeof part === 'string');
    const chosen = options?.filter(({ exportValue }) => parts.includes(exportValue)) ?? [];
    const text = [...parts, ...chosen.map(({ displayValue }) => displayValue)].join('\n');
    // Some files have annotations without a place.
    if (!text.trim() || !rect) return [];
    const [x1, y1, x2, y2] = normalizeRect(rect);
    return [{ id, text, quad: [x1, y2, x2, y2, x1, y1, x2, y1] }];
  });
}
