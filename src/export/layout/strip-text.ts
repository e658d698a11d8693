/** Takes the text out of a copy of the document, so that its pages show what lies behind the text. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { rewriteContent, TEXT_SHOW_OPERATORS } from '../rewrite-content.ts';

/** Text in the render modes from this one on clips what is drawn next. */
const FIRST_CLIPPING_MODE = 4;

interface ShownText {
  start: number;
  end: number;
  mode: number;
}

/** Beside text that stays, the rest is only made invisible: cutting it out would move what follows. */
function editsOfTextObject(shown: readonly ShownText[]): ContentEdit[] {
  const plain = shown.filter(({ mode }) => mode < FIRST_CLIPPING_MODE);
  if (plain.length === shown.length) return plain.map(({ start, end }) => ({ start, end, text: ' ' }));
  return plain.flatMap(({ start, end, mode }) => [
    { start, end: start, text: ' 3 Tr ' },
    { start: end, end, text: ` ${mode} Tr ` },
  ]);
}

/** Text that clips stays: without it, its gradient would cover the page. The same bytes when there is no text. */
export function removeTextOperators(content: Uint8Array): Uint8Array {
  const textObjects: ShownText[][] = [[]];
  const savedModes: number[] = [];
  let mode = 0;
  for (const { operator, operands, start, end } of parseContentOps(content)) {
    if (operator === 'q') savedModes.push(mode);
    else if (operator === 'Q') mode = savedModes.pop() ?? mode;
    else if (operator === 'Tr') mode = operandNumber(operands[0]);
    else if (operator === 'BT') textObjects.push([]);
    else if (TEXT_SHOW_OPERATORS.has(operator)) textObjects.at(-1)!.push({ start, end, mode });
  }
  const edits = textObjects.flatMap(editsOfTextObject);
  return edits.length > 0 ? spliceContent(content, edits) : content;
}

/** Changes the document in place. Content that can't be decoded keeps its text, which then stays in the picture. */
export async function stripPageText(doc: PDFDocument, pages: readonly PDFPage[], signal?: AbortSignal): Promise<void> {
  await rewriteContent(doc, pages, removeTextOperators, signal);
}
