/** Rules of PDF/A about comments, links and fields, and about what they and the document do by themselves. */

import { PDFArray, PDFDict, PDFStream } from '@cantoo/pdf-lib';
import {
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  nameAt,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../../pdf/objects/dict-entries.ts';
import { fieldTypeOf, isWidget } from '../fixed-looks.ts';
import { isAddedLater, type PdfaClaim, type Report } from './further-rules.ts';
import { hasNoArea } from './object-findings.ts';

/** "D" and "R" are other looks under the mouse. */
const isAlone = (looks: PDFDict) =>
  entryAt(looks, 'N') !== undefined &&
  looks.keys().every((key) => key === pdfName('N') || entryAt(looks, key.decodeText()) === undefined);

const ANNOTATION_TYPES =
  'Text Link FreeText Line Square Circle Highlight Underline Squiggly StrikeOut Stamp Ink Popup Widget PrinterMark TrapNet';
const LATER_ANNOTATION_TYPES = 'Polygon PolyLine Caret Watermark Redact';
const [PRINT, NEVER_SEEN] = [4, 1 | 2 | 32];
const TOGGLES = 256;

export function judgeAnnotation(annot: PDFDict, claim: PdfaClaim, report: Report): void {
  const { part } = claim;
  const subtype = nameAt(annot, 'Subtype') ?? '';
  const known = (part === 1 ? ANNOTATION_TYPES : `${ANNOTATION_TYPES} ${LATER_ANNOTATION_TYPES}`).split(' ');
  const isKnown =
    known.includes(subtype) || isAddedLater(claim, subtype) || (subtype === 'FileAttachment' && [2, 3].includes(part));
  if (!isKnown) report('annotation-looks', `${subtype || 'Anmerkung'} ist nicht vorgesehen`);
  const flags = numberAt(annot, 'F');
  const isLoose = subtype === 'Popup' && part > 1 && flags === undefined;
  const forbidden = part === 1 ? NEVER_SEEN : NEVER_SEEN | TOGGLES;
  if (!isLoose && ((flags ?? 0) & (PRINT | forbidden)) !== PRINT) report('annotation-looks', `${subtype} druckt nicht`);
  const looks = dictAt(annot, 'AP');
  if (looks && !isAlone(looks)) report('annotation-looks', `${subtype} mit mehreren Erscheinungsbildern`);
  const normal = entryAt(looks, 'N');
  const isButton = isWidget(annot) && fieldTypeOf(annot) === 'Btn';
  if (normal && !(normal instanceof (isButton ? PDFDict : PDFStream)))
    report('annotation-looks', `${subtype} mit falschem Erscheinungsbild`);
  if (part === 1 && (numberAt(annot, 'CA') ?? 1) !== 1) report('annotation-looks', `${subtype} ist durchscheinend`);
  const isPoint =
    hasNoArea(annot) && readNumberArray(entryAt(annot, 'Rect'))?.every((_, i, box) => box[i] === box[(i + 2) % 4]);
  // Those with an area are counted elsewhere.
  const needsLooks = part === 1 ? isWidget(annot) : !['Popup', 'Link', 'Projection'].includes(subtype) && !isPoint;
  if (needsLooks && !looks && hasNoArea(annot)) report('annotation-looks', `${subtype} ohne Erscheinungsbild`);
  if (isButton && normal instanceof PDFDict && !normal.keys().some((key) => normal.lookup(key) instanceof PDFStream))
    report('annotation-looks', 'Feld ohne Erscheinungsbild');
  if (isWidget(annot) && (entryAt(annot, 'A') || (part < 4 && entryAt(annot, 'AA'))))
    report('known-actions', 'Feld mit einer Aktion');
  if (part > 3 && !isWidget(annot) && hasOwnTriggers(annot)) report('known-actions', 'selbsttätige Aktion');
}

/** What the mouse and the keyboard do to a field or comment. The fourth part allows no others but to fields. */
const HAND_TRIGGERS = new Set('E X D U Fo Bl'.split(' '));

export const hasOwnTriggers = (owner: PDFDict) =>
  dictAt(owner, 'AA')
    ?.keys()
    .some((key) => !HAND_TRIGGERS.has(key.decodeText())) ?? false;

const ACTIONS = new Set('GoTo GoToR GoToE Thread URI Named SubmitForm'.split(' '));
const PAGE_COMMANDS = new Set('NextPage PrevPage FirstPage LastPage'.split(' '));

/** In the second and third part. */
export const isArchivalAction = (action: PDFDict) =>
  ACTIONS.has(nameAt(action, 'S') ?? '') &&
  (!hasName(action, 'S', 'Named') || PAGE_COMMANDS.has(nameAt(action, 'N') ?? ''));

/** A link, a comment or a bookmark: in others an "A" may hold attributes. */
export const actsOnClick = (owner: PDFDict) => ['Rect', 'Title'].some((key) => entryAt(owner, key));

export function judgeActions(dict: PDFDict, claim: PdfaClaim, report: Report): void {
  const triggers = dictAt(dict, 'AA');
  const triggered = triggers?.keys().map((key) => triggers.lookup(key)) ?? [];
  for (const key of ['A', 'AA', 'OpenAction', 'Next']) {
    const value = entryAt(dict, key);
    const isList = value instanceof PDFArray && key === 'Next';
    for (const action of key === 'AA' ? triggered : isList ? dictsAt(dict, key) : [value]) {
      const kind = action instanceof PDFDict ? nameAt(action, 'S') : undefined;
      // Attributes of tags stand under the same key.
      if (!(action instanceof PDFDict) || entryAt(action, 'O')) continue;
      // Of a bookmark, "Next" is the one after it.
      if (!kind && key !== 'Next' && (actsOnClick(dict) || key === 'OpenAction')) report('known-actions', 'ohne Art');
      if (!kind) continue;
      const command = nameAt(action, 'N') ?? '';
      if (!(ACTIONS.has(kind) || isAddedLater(claim, kind)) || (claim.part === 1 && kind === 'GoToE'))
        report('known-actions', kind);
      else if (kind === 'Named' && !PAGE_COMMANDS.has(command)) report('known-actions', command || kind);
    }
  }
}
