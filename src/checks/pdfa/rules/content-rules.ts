/** Rules of PDF/A about what stands inside pages, forms and drawn letters. */

import { type PDFDict, type PDFDocument, type PDFObject, PDFRawStream, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { dictEntry, operandFlag, operandNumber, operandText } from '../../../pdf/content/operands.ts';
import { type ContentEdit, hasTornText } from '../../../pdf/content/page-content.ts';
import {
  dictAt,
  dictOf,
  entryAt,
  flagAt,
  hasName,
  itemsOf,
  numberAt,
  pdfName,
} from '../../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../../pdf/pdf-strings.ts';
import { colorSpaceEntry, fullSpaceName, readColorSpace } from '../../../pdf/resources/color-space.ts';
import { PATH_PAINTS, SHOWS_TEXT } from '../../print/color-operators.ts';
import { type Drawing, namedResource, RESOURCE_KINDS, readDrawings } from './drawings.ts';
import type { PdfaClaim, Report } from './further-rules.ts';
import { isUndescribedCmyk } from './jpeg2000.ts';
import { judgeLanguage, judgeReplacement } from './level-rules.ts';
import { LARGEST_INTEGER, longestText, MAX_NAME, MAX_SAVED, SMALLEST_REAL } from './limits.ts';
import { isAllowedIntent } from './object-rules.ts';
import { isSoundHex, soundHex } from './sound-hex.ts';

const OPERATORS = new Set(
  (
    'b B b* B* BDC BI BMC BT BX c cm CS cs d d0 d1 Do DP EMC ET EX f F f* G g gs h i j J K k l m M MP n q Q re RG rg ri ' +
    `s S SC sc SCN scn sh T* Tc Td TD Tf Tj TJ TL Tm Tr Ts Tw Tz v w W W* y ' "`
  ).split(' '),
);

/** Readers pass over all others. */
export const isKnownOperation = ({ operator, operands: [first] }: ContentOp, part: number) =>
  operator === 'ri'
    ? first?.type !== 'name' || isAllowedIntent(first.value, part)
    : operator === 'BI' || OPERATORS.has(operator);

/** Pictures in the middle of content may abbreviate them. */
const INLINE_FILTERS = new Set(
  'ASCIIHexDecode AHx ASCII85Decode A85 FlateDecode Fl RunLengthDecode RL CCITTFaxDecode CCF DCTDecode DCT'.split(' '),
);

function judgeInlineImage({ operands: [image] }: ContentOp, part: number, report: Report): void {
  if (image?.type !== 'dict') return;
  const entry = (...keys: string[]) => keys.map((key) => dictEntry(image.entries, key)).find(Boolean);
  const filter = entry('F', 'Filter');
  for (const name of filter?.type === 'array' ? filter.items : [filter])
    if (name?.type === 'name' && (part === 1 ? /^LZW/.test(name.value) : !INLINE_FILTERS.has(name.value)))
      report('pictures', `Bild mit der Packart ${name.value}`);
  if (operandFlag(entry('I', 'Interpolate'))) report('pictures', 'Bild mit Interpolate');
  const intent = entry('Intent');
  if (intent?.type === 'name' && !isAllowedIntent(intent.value, part))
    report('drawing', `Wiedergabeart ${intent.value}`);
  const depth = operandNumber(entry('BPC', 'BitsPerComponent'), 1);
  if (!(part === 1 ? [1, 2, 4, 8] : [1, 2, 4, 8, 16]).includes(depth))
    report('pictures', `Bild mit ${depth} Bit je Farbe`);
}

const DEFAULT_SPACES: Record<string, string> = { g: 'DefaultGray', rg: 'DefaultRGB', k: 'DefaultCMYK' };

/** Overprinting that skips inks of 0 has no meaning in a colour that a profile mixes from four. */
class OverprintJudge {
  private state = { skipsNone: false, fills: false, strokes: false, fillsMixed: false, strokesMixed: false };
  private readonly saved: OverprintJudge['state'][] = [];

  constructor(
    private readonly doc: PDFDocument,
    private readonly resources: PDFDict | undefined,
  ) {}

  private isMixed(name: string): boolean {
    const space = readColorSpace(this.doc, dictAt(this.resources, 'ColorSpace')?.get(pdfName(name)));
    return space?.family === 'ICCBased' && space.components === 4;
  }

  /** True where the operation brings both together. */
  breaks({ operator, operands: [first] }: ContentOp): boolean {
    if (operator === 'q') this.saved.push(this.state);
    if (operator === 'Q') this.state = this.saved.pop() ?? this.state;
    const paints = SHOWS_TEXT.has(operator) ? ['fill'] : PATH_PAINTS.get(operator);
    const { skipsNone, fills, strokes, fillsMixed, strokesMixed } = this.state;
    if (paints && skipsNone)
      return (fills && fillsMixed && paints.includes('fill')) || (strokes && strokesMixed && paints.includes('stroke'));
    // These choose a device space, which a default profile may stand for.
    if (/^(g|rg|k)$/.test(operator)) this.state = { ...this.state, fillsMixed: this.isMixed(DEFAULT_SPACES[operator]) };
    if (/^(G|RG|K)$/.test(operator))
      this.state = { ...this.state, strokesMixed: this.isMixed(DEFAULT_SPACES[operator.toLowerCase()]) };
    if (first?.type !== 'name') return false;
    if (operator === 'cs') this.state = { ...this.state, fillsMixed: this.isMixed(first.value) };
    if (operator === 'CS') this.state = { ...this.state, strokesMixed: this.isMixed(first.value) };
    if (operator !== 'gs') return false;
    const set = dictAt(dictAt(this.resources, 'ExtGState'), first.value);
    const mode = numberAt(set, 'OPM');
    this.state = {
      ...this.state,
      strokes: flagAt(set, 'OP') ?? strokes,
      fills: flagAt(set, 'op') ?? flagAt(set, 'OP') ?? fills,
      skipsNone: mode === undefined ? skipsNone : mode === 1,
    };
    return false;
  }
}

/** Texts in digits that lack the last one or hold other signs, with what readers take them for. */
export function unfitHexTexts(content: Uint8Array, { operator, operands, start, end }: ContentOp): ContentEdit[] {
  if (operator === 'BI' || !operands.some(holdsHex)) return [];
  const edits: ContentEdit[] = [];
  let brackets = 0;
  for (let at = start; at < end; at++) {
    const byte = content[at];
    if (byte === BACKSLASH) at++;
    else if (byte === OPENING) brackets++;
    else if (byte === CLOSING) brackets--;
    // Texts in brackets may hold anything, and two angles open a dictionary.
    if (byte !== LESS || brackets > 0) continue;
    const close = content[at + 1] === LESS ? at + 1 : content.indexOf(GREATER, at);
    if (close < 0) break;
    const digits = decodeLatin1(content.subarray(at + 1, close));
    if (close > at + 1 && !isSoundHex(digits)) edits.push({ start: at + 1, end: close, text: soundHex(digits) });
    at = close;
  }
  return edits;
}

const [BACKSLASH, OPENING, CLOSING, LESS, GREATER] = Array.from('\\()<>', (sign) => sign.charCodeAt(0));

const holdsHex = (operand: ContentOperand): boolean =>
  operand.type === 'string'
    ? operand.hex
    : operand.type === 'array'
      ? operand.items.some(holdsHex)
      : operand.type === 'dict' && operand.entries.some(([, value]) => holdsHex(value));

function judgeOperand(operand: ContentOperand, part: number, report: Report): void {
  const isOver = (value: number) =>
    Number.isInteger(value)
      ? value > LARGEST_INTEGER || value < -LARGEST_INTEGER - 1
      : part === 1
        ? Math.abs(value) > 32_767
        : Math.abs(value) < SMALLEST_REAL;
  if (operand.type === 'number' && isOver(operand.value)) report('limits', `Zahl ${operand.value}`);
  if (operand.type === 'string' && operand.bytes.length > longestText(part)) report('limits', 'überlanger Text');
  if (operand.type === 'name' && operand.value.length > MAX_NAME) report('limits', 'Name mit mehr als 127 Zeichen');
  if (operand.type === 'dict')
    for (const [key, value] of operand.entries) {
      judgeOperand({ type: 'name', value: key }, part, report);
      judgeOperand(value, part, report);
    }
  if (operand.type !== 'array') return;
  if (part === 1 && operand.items.length > MAX_ITEMS) report('limits', 'Liste mit mehr als 8191 Einträgen');
  for (const item of operand.items) judgeOperand(item, part, report);
}

const MAX_ITEMS = 8191;

/** By operator: the device space that it chooses. */
const DEVICE_OPERATORS = new Map([
  ['rg', 'RGB'],
  ['RG', 'RGB'],
  ['k', 'CMYK'],
  ['K', 'CMYK'],
]);

/** JPEG 2000 may leave it to the picture itself to name its colours. */
const isInkPicture = (object: PDFObject | undefined) =>
  object instanceof PDFRawStream &&
  hasName(object.dict, 'Filter', 'JPXDecode') &&
  isUndescribedCmyk(object.getContents());

/** What the operation chooses or draws, with the colour space that it stands in. */
function spaceInUse(drawing: Drawing, { operator, operands }: ContentOp): PDFObject | undefined {
  const last = operands.at(-1);
  if (operator === 'BI' && last?.type === 'dict') {
    const space = dictEntry(last.entries, 'CS') ?? dictEntry(last.entries, 'ColorSpace');
    if (space?.type !== 'name') return undefined;
    return namedResource(drawing, 'ColorSpace', space.value) ?? pdfName(fullSpaceName(space.value));
  }
  const kind = RESOURCE_KINDS.get(operator);
  if (!kind || last?.type !== 'name') return undefined;
  const object = namedResource(drawing, kind, last.value);
  if (kind === 'ColorSpace') return object ?? pdfName(last.value);
  const dict = dictOf(object);
  // A group is blended in a space of its own, and a pattern may be a gradient.
  return (
    entryAt(dict, 'ColorSpace') ??
    entryAt(dictAt(dict, 'Group') ?? dictAt(dict, 'Shading'), 'ColorSpace') ??
    entryAt(dictAt(dict, 'Group'), 'CS') ??
    (isInkPicture(object) ? pdfName('DeviceCMYK') : undefined)
  );
}

/** Choosing a colour counts, whether or not something is drawn in it. */
function chosenDevices(doc: PDFDocument, drawing: Drawing, op: ContentOp): string[] {
  const devices = [DEVICE_OPERATORS.get(op.operator)];
  const add = (object: PDFObject | undefined) => {
    for (let space = readColorSpace(doc, object); space; space = space.base) {
      devices.push(/^Device(RGB|CMYK)$/.exec(space.family)?.[1]);
      // Several inks may say which space they are a part of.
      if (space.family === 'DeviceN') add(entryAt(dictAt(dictOf(itemsOf(space.array)[4]), 'Process'), 'ColorSpace'));
    }
  };
  add(spaceInUse(drawing, op));
  return devices.filter(
    (device) => device !== undefined && !entryAt(dictAt(drawing.defaults, 'ColorSpace'), `Default${device}`),
  ) as string[];
}

export interface DrawnFindings {
  /** Listed, but not used by anything that is drawn. */
  idle: ReadonlySet<PDFObject>;
  /** "RGB" and "CMYK", where no default profile explains them. */
  devices: ReadonlySet<string>;
}

/** Of marked content, whose entries stand beside it or among the resources. */
function textOfMark(drawing: Drawing, entries: ContentOperand | undefined, key: string): string {
  if (entries?.type === 'dict') return operandText(dictEntry(entries.entries, key));
  const listed = entries?.type === 'name' ? dictOf(namedResource(drawing, 'Properties', entries.value)) : undefined;
  return decodePdfText(entryAt(listed, key));
}

/** The resource that the operation names; nothing for a colour space that every reader knows. */
function resourceOf({ operator, operands }: ContentOp): [kind: string, name: string] | undefined {
  const kind = ['BDC', 'DP'].includes(operator) ? 'Properties' : RESOURCE_KINDS.get(operator);
  const name = operands[operator === 'Tf' ? 0 : operands.length - 1];
  if (!kind || name?.type !== 'name') return undefined;
  return kind === 'ColorSpace' && colorSpaceEntry(undefined, name.value) ? undefined : [kind, name.value];
}

/** What stands for anything else is as good as missing. */
function isResource(doc: PDFDocument, kind: string, entry: PDFObject | undefined): boolean {
  if (kind === 'ColorSpace') return readColorSpace(doc, entry) !== undefined;
  if (kind === 'XObject') return entry instanceof PDFStream;
  return (['Font', 'Pattern', 'Shading'].includes(kind) ? dictOf(entry) : entry) !== undefined;
}

export async function judgeContents(
  doc: PDFDocument,
  { part, conformance }: PdfaClaim,
  report: Report,
): Promise<DrawnFindings> {
  const hasTags = conformance === 'A';
  const devices = new Set<string>();
  if (doc.getPages().some((page) => hasTornText(doc, page))) report('drawing', 'Text, der mitten im Wort geteilt ist');
  const idle = await readDrawings(doc, (drawing) => {
    const { content, own, around } = drawing;
    if (!content) report('drawing', 'Inhalt, der sich nicht lesen lässt');
    let saved = 0;
    const overprint = new OverprintJudge(doc, own);
    return (op) => {
      const { operator, operands } = op;
      const last = operands.at(-1);
      for (const device of chosenDevices(doc, drawing, op)) devices.add(device);
      for (const operand of operands) judgeOperand(operand, part, report);
      if (part > 1 && overprint.breaks(op)) report('drawing', 'Überdrucken in Farben eines Profils');
      if (operator === 'BDC' && hasTags) judgeLanguage(textOfMark(drawing, operands[1], 'Lang'), part, report);
      if (operator === 'BDC' && part > 3) judgeReplacement(textOfMark(drawing, operands[1], 'ActualText'), report);
      if (operator === 'BI') judgeInlineImage(op, part, report);
      else if (!OPERATORS.has(operator)) report('drawing', `Befehl „${operator.slice(0, 20)}“`);
      else if (operator === 'q' && ++saved > MAX_SAVED) report('limits', 'zu tief verschachtelte Zeichnung');
      else if (operator === 'Q') saved = Math.max(0, saved - 1);
      else if (operator === 'ri' && last?.type === 'name' && !isAllowedIntent(last.value, part))
        report('drawing', `Wiedergabeart ${last.value}`);
      else if (unfitHexTexts(content!, op).length > 0) report('further-entries', 'unvollständiger Text');
      const [kind, name] = (part > 1 && resourceOf(op)) || [];
      const has = (resources: PDFDict | undefined) => isResource(doc, kind!, entryAt(dictAt(resources, kind!), name!));
      if (!kind || has(own)) return;
      if (has(around)) report('further-entries', 'Inhalte ohne eigene Ressourcen');
      else if (part > 3) report('further-entries', `Ressource „${name}“ fehlt`);
    };
  });
  return { idle, devices };
}
