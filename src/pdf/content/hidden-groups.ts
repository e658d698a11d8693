/** Which layers are switched off when the document opens, and what is therefore not shown. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, entryAt, hasName, itemsOf, nameAt, pdfName } from '../objects/dict-entries.ts';

/** Expressions that nest deeper go in a circle. */
const MAX_DEPTH = 20;

export function hiddenGroups(doc: PDFDocument): Set<PDFDict> {
  const properties = dictAt(doc.catalog, 'OCProperties');
  const config = dictAt(properties, 'D');
  const hidden = new Set(hasName(config, 'BaseState', 'OFF') ? dictsAt(properties, 'OCGs') : []);
  for (const group of dictsAt(config, 'ON')) hidden.delete(group);
  for (const group of dictsAt(config, 'OFF')) hidden.add(group);
  return hidden;
}

function holds(expression: PDFObject | undefined, hidden: ReadonlySet<PDFDict>, depth = 0): boolean {
  if (expression instanceof PDFDict) return !hidden.has(expression);
  const [operator, ...operands] = depth < MAX_DEPTH ? itemsOf(expression) : [];
  if (operands.length === 0) return true;
  const test = (operand: PDFObject | undefined) => holds(operand, hidden, depth + 1);
  if (operator === pdfName('Not')) return !test(operands[0]);
  return operator === pdfName('Or') ? operands.some(test) : operands.every(test);
}

/** `condition` is a group, or a membership dictionary that combines several. */
export function isHiddenBy(condition: PDFDict | undefined, hidden: ReadonlySet<PDFDict>): boolean {
  if (!condition) return false;
  if (!hasName(condition, 'Type', 'OCMD')) return hidden.has(condition);
  const expression = entryAt(condition, 'VE');
  if (expression instanceof PDFArray) return !holds(expression, hidden);
  const members = entryAt(condition, 'OCGs');
  const groups = members instanceof PDFDict ? [members] : dictsAt(condition, 'OCGs');
  if (groups.length === 0) return false;
  const off = groups.filter((group) => hidden.has(group)).length;
  const policy = nameAt(condition, 'P');
  if (policy === 'AllOn') return off > 0;
  if (policy === 'AnyOff') return off === 0;
  return policy === 'AllOff' ? off < groups.length : off === groups.length;
}
