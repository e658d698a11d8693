/** Texts that stand in a page's content without being drawn: what a passage reads as, shows or stands for. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import { parseContentOps } from '../../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../../pdf/content/content-write.ts';
import { operandText } from '../../../pdf/content/operands.ts';
import { readPageContent, spliceContent, writePageContent } from '../../../pdf/content/page-content.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import { rewriteForms } from '../../../pdf/resources/stream-content.ts';
import { containsKey } from '../../../workspace/documents/file-marks.ts';

const DESCRIPTIONS = ['ActualText', 'Alt', 'E'];

type Change = (text: string) => string;

function changeOperand(operand: ContentOperand, change: Change): ContentOperand {
  if (operand.type !== 'dict') return operand;
  const entries = operand.entries.map(([key, value]): [string, ContentOperand] => {
    const text = DESCRIPTIONS.includes(key) ? operandText(value) : '';
    const changed = change(text);
    return [key, changed === text ? value : { type: 'string', bytes: pdfText(changed).asBytes(), hex: true }];
  });
  return entries.every(([, value], index) => value === operand.entries[index][1]) ? operand : { type: 'dict', entries };
}

/** Undefined when nothing changed. */
function changeContent(content: Uint8Array, change: Change): Uint8Array | undefined {
  if (!DESCRIPTIONS.some((key) => containsKey(content, `/${key}`))) return undefined;
  const edits = parseContentOps(content).flatMap(({ operator, operands, start, end }) => {
    if (operator !== 'BDC' && operator !== 'DP') return [];
    const changed = operands.map((operand) => changeOperand(operand, change));
    if (changed.every((operand, index) => operand === operands[index])) return [];
    return { start, end, text: serializeOperation({ operator, operands: changed }) };
  });
  return edits.length > 0 ? spliceContent(content, edits) : undefined;
}

/** Gives every such text to `change` and writes back what comes out of it. A page that can't be read stays. */
export function changeDescriptions(doc: PDFDocument, change: Change): void {
  for (const page of doc.getPages()) {
    let content: Uint8Array;
    try {
      content = readPageContent(doc, page);
    } catch {
      continue;
    }
    const changed = changeContent(content, change);
    if (changed) writePageContent(doc, page, changed);
  }
  rewriteForms(doc, (content) => changeContent(content, change));
}
