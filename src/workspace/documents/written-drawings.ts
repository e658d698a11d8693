/**
 * Finds drawings from the pages again as annotations of the file that they were written into: whoever moved or deleted
 * one meanwhile means that annotation.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { drawnInput, type InputState } from './pending-input.ts';

/** Points. */
const SAME_PLACE = 0.1;

const isSamePlace = (a: readonly number[], b: readonly number[]) =>
  a.every((side, index) => Math.abs(side - b[index]) < SAME_PLACE);

/** The ids of the annotations in `proxy` by the drawings' keys in `input`. */
export async function findWrittenDrawings(input: InputState, proxy: PDFDocumentProxy): Promise<Map<string, string>> {
  const found = new Map<string, string>();
  const taken = new Set<string>();
  for (const [key, text] of drawnInput(input)) {
    const { id, rect, pageIndex } = JSON.parse(text) as { id?: string; rect?: number[]; pageIndex: number };
    if (id || !rect || pageIndex >= proxy.numPages) continue;
    const annotations = await (await proxy.getPage(pageIndex + 1)).getAnnotations();
    // The latest stands last.
    const written = annotations.findLast((one) => !taken.has(one.id) && isSamePlace(rect, one.rect));
    if (!written) continue;
    taken.add(written.id);
    found.set(key, written.id);
  }
  return found;
}
