/**
 * Texts that stand in a page's content without being drawn: what a passage reads as, shows or stands for, and its tag,
 * which some programs name after a style of the author's.
 */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import { parseContentOps } from '../../../pdf/content/content-ops.ts';
import { serializeName, serializeOperation } from '../../../pdf/content/content-write.ts';
import { operandText } from '../../../pdf/content/operands.ts';
import { readPageContent, spliceContent, writePageContent } from '../../../pdf/content/page-content.ts';
import { breathe, type PageStep } from '../../../pdf/pause.ts';
import { pdfText, readableText } from '../../../pdf/pdf-strings.ts';
import { rewriteForms } from '../../../pdf/resources/stream-content.ts';
import { containsKey } from '../../../workspace/documents/file-marks.ts';

const DESCRIPTIONS = ['ActualText', 'Alt', 'E'];

/** Those that mean something to readers, "OC" and "Tx", are shorter. */
const TAG = /\/([^\s/<>[\](){}%]{3,})(?=\s*(?:<<|\/[^\s/<>[\](){}%]+\s+(?:BDC|DP)\b|(?:BMC|MP)\b))/g;
const MARKS = ['BDC', 'BMC', 'DP', 'MP'];

type Change = (text: string) => string;

const changesTag = (name: string, change: Change) => {
  const text = readableText(PDFName.of(name));
  return change(text) !== text;
};

function changeOperand(operand: ContentOperand, change: Change, isTag: boolean): ContentOperand {
  if (isTag && operand.type === 'name' && operand.value.length > 2)
    return changesTag(serializeName(operand.value).slice(1), change) ? { type: 'name', value: 'Span' } : operand;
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
  const tags = new Set(Array.from(decodeLatin1(content).matchAll(TAG), ([, tag]) => tag));
  const changedTags = [...tags].filter((tag) => changesTag(tag, change));
  if (changedTags.length === 0 && !DESCRIPTIONS.some((key) => containsKey(content, `/${key}`))) return undefined;
  const edits = parseContentOps(content).flatMap(({ operator, operands, start, end }) => {
    if (!MARKS.includes(operator)) return [];
    const changed = operands.map((operand, index) => changeOperand(operand, change, index === 0));
    if (changed.every((operand, index) => operand === operands[index])) return [];
    return { start, end, text: serializeOperation({ operator, operands: changed }) };
  });
  return edits.length > 0 ? spliceContent(content, edits) : undefined;
}

/** Gives every such text to `change` and writes back what comes out of it. A page that can't be read stays. */
export async function changeDescriptions(doc: PDFDocument, change: Change, onPage: PageStep = breathe): Promise<void> {
  for (const [pageIndex, page] of doc.getPages().entries()) {
    await onPage(pageIndex);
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
