/** One pass over a page's content, into its forms and patterns: which inks it prints, how much, and how finely. */

import { type PDFDict, type PDFDocument, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { formMatrix } from '../../pdf/annotations/annotation-look.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictEntry, operandFlag, operandNumber, operandsMatrix } from '../../pdf/content/operands.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { dictAt, dictOf, entryAt, flagAt, hasName, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { type ColorSpace, colorSpaceEntry, readColorSpace } from '../../pdf/resources/color-space.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { DEVICE_COLORS, nameOf, numbersOf, PATH_PAINTS, type Paint, paintOf, SHOWS_TEXT } from './color-operators.ts';
import { CONVERTED, colorKind, inksOfColorSpace, type SpaceInks } from './inks.ts';

/**
 * The result of one scan, of a whole page or of a single form. Results of forms are added to that
 * of the content which draws them.
 */
export interface PageUsage {
  /**
   * Inks that are painted in more than a trace; a colour that is selected but never used adds
   * nothing here.
   */
  inks: Set<string>;
  /** Something is painted in a colour that the print shop must convert. */
  converted: boolean;
  /** The largest sum of a CMYK colour in percent; pictures don't count. */
  maxTotal: number;
  /**
   * Set as soon as a graphics state with overprint is selected, even if nothing is painted
   * afterwards.
   */
  overprint: boolean;
  /** Of the spaces that are selected: "rgb", "cmyk", "gray". */
  colorKinds: Set<string | undefined>;
  /** "RGB", "CMYK", "Gray": the device spaces that are painted in without a default profile. */
  deviceSpaces: Set<string>;
  /**
   * Counts stroking operators, not segments, and counts a form's lines again for each drawing of
   * the form.
   */
  hairlines: number;
  /**
   * Counts drawings, so one picture placed twice is two.
   */
  images: number;
  /** Pixels per inch of the coarsest picture; infinite without one. */
  lowestResolution: number;
}

/** Points. */
const HAIRLINE = 0.25;
/** Less puts nothing on a plate. */
const MIN_AMOUNT = 0.001;
/** Scans of forms on one page, after which a form's first result stands for all its drawings. */
const MAX_FORM_SCANS = 20_000;

/** By text mode; from 4 on the text clips as well. The fourth is invisible, as recognised text over a scan is. */
const TEXT_PAINTS: readonly Paint[][] = [['fill'], ['stroke'], ['fill', 'stroke'], []];

/**
 * What the scan needs to know of a colour space, worked out once per space object and then shared
 * between colours.
 */
interface Space extends SpaceInks {
  model: string | undefined;
  /** The device space that it is or rests on. */
  device: string | undefined;
}

/**
 * Follows the base spaces down: Indexed over DeviceRGB gives "RGB". A space that rests on no
 * device space gives undefined, as does a missing one.
 */
const deviceOf = (space: ColorSpace | undefined): string | undefined =>
  space && (/^Device(Gray|RGB|CMYK)$/.exec(space.family)?.[1] ?? deviceOf(space.base));

interface Color {
  space: Space;
  values: readonly number[];
  pattern?: PDFObject;
}

/**
 * Its fields are replaced, never changed in place. That is why a shallow copy is enough for `q`
 * and for entering a form.
 */
interface State {
  fill: Color;
  stroke: Color;
  lineWidth: number;
  /** How text is painted, as content numbers it. */
  textMode: number;
  /**
   * From the current coordinates to those in which the scan began, so its scale tells how large
   * lines and pictures come out.
   */
  matrix: Matrix;
}

/**
 * A function and not a constant, because every scan fills its own sets.
 */
const emptyUsage = (): PageUsage => ({
  inks: new Set(),
  converted: false,
  maxTotal: 0,
  overprint: false,
  colorKinds: new Set(),
  deviceSpaces: new Set(),
  hairlines: 0,
  images: 0,
  lowestResolution: Number.POSITIVE_INFINITY,
});

/**
 * Changes `usage` and leaves `more` as it is. That matters because `more` may be a kept form
 * result that is added many times.
 */
function addUsage(usage: PageUsage, more: PageUsage): void {
  for (const ink of more.inks) usage.inks.add(ink);
  for (const kind of more.colorKinds) usage.colorKinds.add(kind);
  for (const name of more.deviceSpaces) usage.deviceSpaces.add(name);
  usage.converted ||= more.converted;
  usage.overprint ||= more.overprint;
  usage.maxTotal = Math.max(usage.maxTotal, more.maxTotal);
  usage.hairlines += more.hairlines;
  usage.images += more.images;
  usage.lowestResolution = Math.min(usage.lowestResolution, more.lowestResolution);
}

/** Without `values` every ink of the space counts, as for a picture or a shading. */
function addInks(usage: PageUsage, { inks, kind, device }: Space, values?: readonly number[]): void {
  // The device space is noted whatever the amount, so painting `0 0 0 0 k` counts as DeviceCMYK
  // although it adds no ink.
  if (device) usage.deviceSpaces.add(device);
  for (const [index, ink] of inks.entries()) {
    if (ink === CONVERTED) usage.converted = true;
    // An indexed colour's one value is no amount; the colourant "All" has one value for four inks.
    const value = kind === 'other' ? undefined : (values?.[index] ?? values?.[0]);
    // Gray counts light, the other kinds count ink: `1 g` gives 1 - 1 = 0 and prints nothing, `0
    // g` gives full black. A missing value stands for full ink.
    const amount = value === undefined ? 1 : kind === 'gray' ? 1 - value : value;
    if (typeof ink === 'string' && amount > MIN_AMOUNT) usage.inks.add(ink);
  }
}

/**
 * A picture fills the unit square, so the lengths of the matrix's two rows are its sides in
 * points. At 72 × 72 points, 140 × 300 pixels give 140 and 300 per inch, and the coarser 140
 * counts.
 */
function measureImage(usage: PageUsage, [a, b, c, d]: Matrix, width: number, height: number): void {
  const resolution = Math.min(width / Math.hypot(a, b), height / Math.hypot(c, d)) * POINTS_PER_INCH;
  // A missing width arrives as 0, and a side without length would divide by zero; neither says
  // anything about resolution.
  if (!width || !Math.hypot(a, b) || !Math.hypot(c, d)) return;
  usage.images++;
  usage.lowestResolution = Math.min(usage.lowestResolution, resolution);
}

const colorKey = ({ space, values }: Color) => `${space.kind} ${space.device} ${space.inks.map(String)} ${values}`;

/** Remembers what it has read, so use one scanner for all pages of a document. */
export class InkScanner {
  private readonly doc: PDFDocument;
  /**
   * By identity of the PDF object, with undefined as a key of its own, so each space is read once
   * per scanner.
   */
  private readonly spaces = new Map<PDFObject | undefined, Space>();
  /** By form, by the resources it uses, by the state it is drawn in. */
  private readonly results = new Map<PDFStream, Map<PDFDict | undefined, Map<string, PageUsage>>>();
  /**
   * Parsed content, for forms that are scanned again in another state. It is dropped at the start
   * of each page, unlike the results.
   */
  private readonly formOps = new Map<PDFStream, ContentOp[]>();
  /**
   * The forms being scanned right now, from the outermost to the innermost. The set reveals a form
   * that draws itself, and its size is the nesting depth.
   */
  private readonly openForms = new Set<PDFStream>();
  private formScans = 0;

  constructor(doc: PDFDocument) {
    this.doc = doc;
  }

  /**
   * The scan limit and the parsed forms start afresh for each page, while spaces and form results
   * carry over, so a form repeated on later pages in the same state costs no new scan.
   */
  scanPage(page: PDFPage): PageUsage {
    this.formScans = 0;
    this.formOps.clear();
    return this.scan(parseContentOps(readPageContent(this.doc, page)), pageResources(page), this.initialState());
  }

  private initialState(matrix = IDENTITY_MATRIX): State {
    const black = { space: this.space(pdfName('DeviceGray')), values: [0] };
    return { fill: black, stroke: black, lineWidth: 1, textMode: 0, matrix };
  }

  /**
   * Pass `usage` when the content selects the space itself. The initial black is made without it,
   * so that a page which never chooses gray isn't reported as using it.
   */
  private space(value: PDFObject | undefined, usage?: PageUsage): Space {
    let known = this.spaces.get(value);
    if (!known) {
      const space = readColorSpace(this.doc, value);
      known = { ...inksOfColorSpace(space), model: colorKind(space), device: deviceOf(space) };
      this.spaces.set(value, known);
    }
    usage?.colorKinds.add(known.model);
    return known;
  }

  /**
   * Walks the operators in order, keeping the graphics state and collecting into a fresh usage.
   * Colours are recorded when something is painted in them, except for their kind, which is noted
   * on selection.
   */
  private scan(ops: readonly ContentOp[], resources: PDFDict | undefined, initial: State): PageUsage {
    const usage = emptyUsage();
    const saved: State[] = [];
    let state = { ...initial };
    const resource = (category: string, op: ContentOp) => entryAt(dictAt(resources, category), nameOf(op) ?? '');
    for (const op of ops) {
      const { operator } = op;
      const paints = PATH_PAINTS.get(operator);
      if (paints) {
        for (const paint of paints) this.paint(usage, state[paint], resources);
        // The root of the determinant is the mean scale of both axes. A width of .1 under a scale
        // of 10 is 1 point and no hairline; unscaled it is one. The tiny allowance keeps a line of
        // exactly 0.25 from being counted through rounding.
        const [a, b, c, d] = state.matrix;
        if (paints.includes('stroke') && state.lineWidth * Math.sqrt(Math.abs(a * d - b * c)) < HAIRLINE - 1e-6)
          usage.hairlines++;
      } else if (SHOWS_TEXT.has(operator)) {
        // Modes 4 to 7 paint like 0 to 3: mode 6 gives 6 % 4 = 2, fill and stroke. Mode 3 finds an
        // empty list, so invisible text brings no ink.
        for (const paint of TEXT_PAINTS[state.textMode % 4] ?? []) this.paint(usage, state[paint], resources);
      } else if (DEVICE_COLORS.has(operator)) {
        // These operators choose space and colour at once. The whole colour is replaced, which
        // also drops an earlier pattern.
        state[paintOf(op)] = { space: this.space(pdfName(DEVICE_COLORS.get(operator)!), usage), values: numbersOf(op) };
      }
      switch (operator) {
        case 'q':
          saved.push({ ...state });
          break;
        case 'Q':
          // A `Q` without its `q` leaves the state as it is.
          state = saved.pop() ?? state;
          break;
        case 'cm':
          // The new matrix comes first in the product, since it applies to coordinates before the
          // ones already in force.
          state.matrix = multiplyMatrix(operandsMatrix(op.operands), state.matrix);
          break;
        case 'w':
          state.lineWidth = operandNumber(op.operands[0], state.lineWidth);
          break;
        case 'Tr':
          state.textMode = operandNumber(op.operands[0]);
          break;
        case 'cs':
        case 'CS': {
          const space = this.space(colorSpaceEntry(resources, nameOf(op) ?? ''), usage);
          // Selecting a space also sets a colour: black in CMYK, full tint for spot inks, 0
          // elsewhere. A fill straight after `/S cs` with a spot colour therefore prints that ink
          // in full.
          const values =
            space.kind === 'cmyk' ? [0, 0, 0, 1] : space.inks.map(() => Number(space.kind === 'separation'));
          state[paintOf(op)] = { space, values };
          break;
        }
        case 'sc':
        case 'scn':
        case 'SC':
        case 'SCN':
          // Only the values and the pattern change; the space stays the one chosen last for this
          // fill or stroke.
          state[paintOf(op)] = {
            space: state[paintOf(op)].space,
            values: numbersOf(op),
            pattern: resource('Pattern', op),
          };
          break;
        case 'gs': {
          // Line width can be set here as well as by `w`, so it has to reach the hairline test
          // from both.
          const settings = dictOf(resource('ExtGState', op));
          usage.overprint ||= !!(flagAt(settings, 'OP') || flagAt(settings, 'op'));
          state.lineWidth = numberAt(settings, 'LW') ?? state.lineWidth;
          break;
        }
        case 'sh':
          // `sh` paints without a current colour, so every ink of the shading's space counts.
          this.addSpaceOf(usage, dictOf(resource('Shading', op)));
          break;
        case 'BI':
          this.inlineImage(usage, op, resources, state);
          break;
        case 'Do':
          this.drawObject(usage, resource('XObject', op), resources, state);
      }
    }
    // A default space in the resources takes the place of the device space, so the name is taken
    // out again. This waits until all operators are through, and deleting from a Set while looping
    // over it is permitted.
    for (const name of usage.deviceSpaces)
      if (entryAt(dictAt(resources, 'ColorSpace'), `Default${name}`)) usage.deviceSpaces.delete(name);
    return usage;
  }

  private addSpaceOf(usage: PageUsage, dict: PDFDict | undefined): void {
    if (dict) addInks(usage, this.space(entryAt(dict, 'ColorSpace'), usage));
  }

  /**
   * `counts` is false for image masks: they take the fill colour, but as pictures they stay out of
   * `maxTotal`.
   */
  private paint(
    usage: PageUsage,
    { space, values, pattern }: Color,
    resources: PDFDict | undefined,
    counts = true,
  ): void {
    addInks(usage, space, values);
    if (counts && space.kind === 'cmyk' && values.length === 4) {
      // `1 1 1 .4 k` sums to 3.4 and gives 340; rounding removes the remainders of the
      // floating-point sum.
      usage.maxTotal = Math.max(usage.maxTotal, Math.round((values[0] + values[1] + values[2] + values[3]) * 100));
    }
    // A tiling pattern is a stream, a shading pattern a plain dictionary. Where the space has
    // inks, they were counted above, so a tile is scanned for its own colours only if the space
    // has none.
    if (!(pattern instanceof PDFStream)) this.addSpaceOf(usage, dictAt(dictOf(pattern), 'Shading'));
    else if (space.inks.length === 0) {
      // Only its inks: the lines and pictures of a tile are a texture.
      const tile = this.form(pattern, resources, this.initialState());
      // Spread into a new object, because the tile's result is kept and must not lose its own
      // counts.
      if (tile) addUsage(usage, { ...tile, hairlines: 0, images: 0, lowestResolution: Number.POSITIVE_INFINITY });
    }
  }

  private inlineImage(
    usage: PageUsage,
    { operands: [head] }: ContentOp,
    resources: PDFDict | undefined,
    state: State,
  ): void {
    if (head?.type !== 'dict') return;
    // Inline pictures may use either the short or the long key; the short one wins.
    const entry = (short: string, long: string) => dictEntry(head.entries, short) ?? dictEntry(head.entries, long);
    measureImage(usage, state.matrix, operandNumber(entry('W', 'Width')), operandNumber(entry('H', 'Height')));
    const space = entry('CS', 'ColorSpace');
    // An inline array is an indexed space whose second item names the base, and the base decides
    // the inks.
    const name = space?.type === 'array' ? space.items[1] : space;
    if (operandFlag(entry('IM', 'ImageMask'))) this.paint(usage, state.fill, resources, false);
    else if (name?.type === 'name') addInks(usage, this.space(colorSpaceEntry(resources, name.value), usage));
  }

  private drawObject(
    usage: PageUsage,
    object: PDFObject | undefined,
    resources: PDFDict | undefined,
    state: State,
  ): void {
    if (!(object instanceof PDFStream)) return;
    const { dict } = object;
    if (hasName(dict, 'Subtype', 'Image')) {
      measureImage(usage, state.matrix, numberAt(dict, 'Width') ?? 0, numberAt(dict, 'Height') ?? 0);
      if (flagAt(dict, 'ImageMask')) this.paint(usage, state.fill, resources, false);
      else this.addSpaceOf(usage, dict);
    } else if (hasName(dict, 'Subtype', 'Form')) {
      // The form's matrix applies before the current one. Colours, line width and text mode are
      // inherited, and since the scan works on a copy, nothing the form sets reaches the content
      // after it.
      const inner = this.form(object, resources, { ...state, matrix: multiplyMatrix(formMatrix(dict), state.matrix) });
      if (inner) addUsage(usage, inner);
    }
  }

  /** Results are kept: ten forms that each draw the next ten times would otherwise never end. */
  private form(form: PDFStream, parent: PDFDict | undefined, state: State): PageUsage | undefined {
    // A form that draws itself, directly or through others, adds nothing the second time, and
    // neither does one nested too deep. Without this the recursion would not end.
    if (this.openForms.has(form) || this.openForms.size >= MAX_FORM_DEPTH) return undefined;
    const resources = resourcesOf(form.dict, parent);
    const byResources = this.results.get(form) ?? new Map<PDFDict | undefined, Map<string, PageUsage>>();
    const byState = byResources.get(resources) ?? new Map<string, PageUsage>();
    this.results.set(form, byResources.set(resources, byState));

    // Position is left out, as only the first four matrix numbers affect line widths and
    // resolutions. The same form drawn at ten places in one size is scanned once.
    const key = [
      colorKey(state.fill),
      colorKey(state.stroke),
      state.lineWidth,
      state.textMode,
      state.matrix.slice(0, 4),
    ].join('|');
    // Past the limit the oldest result for these resources stands in, as a Map keeps the order of
    // insertion. A form without a result is still scanned, so none is left out.
    const known = byState.get(key) ?? (this.formScans > MAX_FORM_SCANS ? byState.values().next().value : undefined);
    if (known) return known;

    // A stream that can't be decoded counts as empty content and gives an empty usage.
    const ops = this.formOps.get(form) ?? parseContentOps(tryDecodeStream(this.doc, form) ?? new Uint8Array());
    this.formOps.set(form, ops);
    this.formScans++;
    this.openForms.add(form);
    const usage = this.scan(ops, resources, state);
    // Closed again right after the scan, so that the same form can be drawn next to itself, just
    // not inside itself.
    this.openForms.delete(form);
    // The object that is kept is also the one returned, so callers may add from it but must not
    // change it.
    byState.set(key, usage);
    return usage;
  }
}
