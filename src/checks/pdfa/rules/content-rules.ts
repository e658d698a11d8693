/** Rules of PDF/A about what stands inside pages, forms and drawn letters. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import { type ContentOp, someContentOp } from '../../../pdf/content/content-ops.ts';
import { dictEntry, operandFlag } from '../../../pdf/content/operands.ts';
import { readPageContent } from '../../../pdf/content/page-content.ts';
import { dictAt, entryAt, flagAt, hasName, numberAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { readColorSpace } from '../../../pdf/resources/color-space.ts';
import { innerContents } from '../../../pdf/resources/inner-contents.ts';
import { pageResources, tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import type { Report } from './further-rules.ts';
import { RENDERING_INTENTS } from './object-rules.ts';

const OPERATORS = new Set(
  (
    'b B b* B* BDC BI BMC BT BX c cm CS cs d d0 d1 Do DP EMC ET EX f F f* G g gs h i j J K k l m M MP n q Q re RG rg ri ' +
    `s S SC sc SCN scn sh T* Tc Td TD Tf Tj TJ TL Tm Tr Ts Tw Tz v w W W* y ' "`
  ).split(' '),
);
const MAX_SAVED = 28;

/** The kinds of resources that operators name. */
const RESOURCES = new Map([
  ['Tf', 'Font'],
  ['Do', 'XObject'],
  ['gs', 'ExtGState'],
  ['sh', 'Shading'],
]);

function judgeText(operand: ContentOperand | undefined, longest: number, report: Report): void {
  if (operand?.type === 'array') for (const item of operand.items) judgeText(item, longest, report);
  if (operand?.type === 'string' && operand.bytes.length > longest) report('limits', 'überlanger Text');
}

function judgeInlineImage({ operands: [image] }: ContentOp, report: Report): void {
  if (image?.type !== 'dict') return;
  const entry = (...keys: string[]) => keys.map((key) => dictEntry(image.entries, key)).find(Boolean);
  const filter = entry('F', 'Filter');
  for (const name of filter?.type === 'array' ? filter.items : [filter])
    if (name?.type === 'name' && /^LZW/.test(name.value)) report('pictures', 'Bild mit LZW');
  if (operandFlag(entry('I', 'Interpolate'))) report('pictures', 'Bild mit Interpolate');
}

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
    if (first?.type !== 'name' || !['gs', 'cs', 'CS'].includes(operator)) return false;
    if (operator === 'cs') this.state = { ...this.state, fillsMixed: this.isMixed(first.value) };
    else if (operator === 'CS') this.state = { ...this.state, strokesMixed: this.isMixed(first.value) };
    else {
      const set = dictAt(dictAt(this.resources, 'ExtGState'), first.value);
      const mode = numberAt(set, 'OPM');
      const strokes = flagAt(set, 'OP') ?? this.state.strokes;
      const fills = flagAt(set, 'op') ?? flagAt(set, 'OP') ?? this.state.fills;
      this.state = { ...this.state, strokes, fills, skipsNone: mode === undefined ? this.state.skipsNone : mode === 1 };
    }
    const { skipsNone, fills, strokes, fillsMixed, strokesMixed } = this.state;
    return skipsNone && ((fills && fillsMixed) || (strokes && strokesMixed));
  }
}

interface Resources {
  /** Those that the content brings itself. */
  own: PDFDict | undefined;
  /** Those of what draws it. */
  around: PDFDict | undefined;
}

function judgeContent(
  doc: PDFDocument,
  content: Uint8Array,
  { own, around }: Resources,
  part: number,
  report: Report,
): void {
  let saved = 0;
  const overprint = new OverprintJudge(doc, own);
  someContentOp(content, (op) => {
    const { operator, operands } = op;
    const [first] = operands;
    if (part > 1 && overprint.breaks(op)) report('drawing', 'Überdrucken in Farben eines Profils');
    if (operator === 'BI') judgeInlineImage(op, report);
    else if (!OPERATORS.has(operator)) report('drawing', `Befehl „${operator.slice(0, 20)}“`);
    else if (operator === 'q' && ++saved > MAX_SAVED) report('limits', 'zu tief verschachtelte Zeichnung');
    else if (operator === 'Q') saved = Math.max(0, saved - 1);
    else if (operator === 'ri' && first?.type === 'name' && !RENDERING_INTENTS.has(first.value))
      report('drawing', `Wiedergabeart ${first.value}`);
    else if (['Tj', 'TJ', "'", '"'].includes(operator))
      judgeText(operands.at(-1), part === 1 ? 65_535 : 32_767, report);
    const kind = part > 1 ? RESOURCES.get(operator) : undefined;
    const has = (resources: PDFDict | undefined) =>
      kind && first?.type === 'name' && entryAt(dictAt(resources, kind), first.value);
    if (kind && !has(own) && has(around)) report('further-entries', 'Inhalte ohne eigene Ressourcen');
  });
}

export async function judgeContents(doc: PDFDocument, part: number, report: Report): Promise<void> {
  for (const page of doc.getPages()) {
    await breathe();
    const resources = { own: dictAt(page.node, 'Resources'), around: pageResources(page) };
    judgeContent(doc, readPageContent(doc, page), resources, part, report);
  }
  for (const { stream, owner, parent } of innerContents(doc)) {
    await breathe();
    const isDrawn = hasName(owner, 'Subtype', 'Type3') || hasName(owner, 'Subtype', 'Form') || entryAt(owner, 'BBox');
    const resources = { own: dictAt(owner, 'Resources'), around: parent };
    if (isDrawn) judgeContent(doc, tryDecodeStream(doc, stream) ?? new Uint8Array(), resources, part, report);
  }
}
