/** Rewrites a copy of a page so that it draws one plate: the amount of one ink, in gray, with overprint considered. */

import { type PDFDict, type PDFDocument, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import { type ContentOp, inlineImageHeadEnd, parseContentOps } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber, serializeOperand } from '../../pdf/content/content-write.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  dictsAt,
  ensureDict,
  entryAt,
  flagAt,
  hasName,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { colorSpaceEntry } from '../../pdf/resources/color-space.ts';
import {
  ensureOwnResources,
  MAX_FORM_DEPTH,
  replaceStreamContent,
  tryDecodeStream,
} from '../../pdf/resources/stream-content.ts';
import { DEVICE_COLORS, nameOf, numbersOf, PATH_PAINTS, type Paint, paintOf, SHOWS_TEXT } from './color-operators.ts';
import { ALL_INKS, PROCESS_INKS } from './inks.ts';
import { PlateSpaces, type ReplacementSpace } from './plate-spaces.ts';

/**
 * Follows the graphics state through the operators of a page and selects each colour anew in a
 * space that shows the amount of one ink. Painting that doesn't change the plate stays in the
 * content but is wrapped in graphics states with an alpha of 0. Forms, patterns and glyph
 * procedures are reached through the resources and rewritten in place, once each, so an instance
 * belongs to one ink and one copy of the document. Changes are collected as edits against the
 * original bytes and spliced in at the end.
 */
interface Color {
  space: ReplacementSpace | undefined;
  /** Absent for a picture or a shading, which may hold every ink of its space. */
  values?: readonly number[];
}

/**
 * The alpha is tracked so that it can be restored after a painting that had to be hidden.
 */
interface PaintState extends Color {
  overprint: boolean;
  alpha: number;
}

/**
 * States are replaced, not changed, so `q` can save the object itself without copying it.
 */
type State = Record<Paint, PaintState> & { overprintMode: number };

/**
 * Entries that are absent keep the current value. `OP` also governs filling unless `op` is given:
 * `OP` true with `OPM` 1 turns overprint on for both paints and sets the mode to 1.
 */
function withSettings(state: State, settings: PDFDict | undefined): State {
  const { fill, stroke } = state;
  const overprint = flagAt(settings, 'OP');
  return {
    fill: {
      ...fill,
      overprint: flagAt(settings, 'op') ?? overprint ?? fill.overprint,
      alpha: numberAt(settings, 'ca') ?? fill.alpha,
    },
    stroke: { ...stroke, overprint: overprint ?? stroke.overprint, alpha: numberAt(settings, 'CA') ?? stroke.alpha },
    overprintMode: numberAt(settings, 'OPM') ?? state.overprintMode,
  };
}

export class SeparationRewriter {
  readonly spaces: PlateSpaces;
  private readonly doc: PDFDocument;
  private readonly ink: string;
  /**
   * Holds references of streams as well as resource dictionaries. Without it, shared content would
   * be converted a second time, and a form that draws itself would be entered again.
   */
  private readonly done = new Set<PDFObject>();
  /** The names of what is added to resources, by what they stand for. */
  private readonly names = new Map<PDFObject | string, string>();

  constructor(doc: PDFDocument, ink: string) {
    this.doc = doc;
    this.ink = ink;
    this.spaces = new PlateSpaces(doc, ink);
  }

  /** The content of a page. What its resources hold is rewritten in place. */
  page(bytes: Uint8Array, resources: PDFDict): Uint8Array {
    return this.content(bytes, resources, 0);
  }

  /**
   * Asking also marks the object, so a second call for it gives false. `add` returns the set,
   * which is truthy.
   */
  private isNew(object: PDFObject): boolean {
    return !this.done.has(object) && !!this.done.add(object);
  }

  /** Enters the value into the resources under a name that needs no escaping. */
  private named(resources: PDFDict, category: string, key: PDFObject | string, value: PDFObject): string {
    // The same key keeps its name in every resource dictionary, and a new key takes the next
    // number: `PV_0`, then `PV_1`.
    const name = this.names.get(key) ?? `PV_${this.names.size}`;
    this.names.set(key, name);
    // Set on each call, because the name may be known from other resources while these don't have
    // the entry yet.
    ensureDict(resources, category).set(pdfName(name), value);
    return name;
  }

  /**
   * Without a replacement the dictionary stays as it is, and `contributes` then treats painting
   * with it as visible.
   */
  private convertDict(dict: PDFDict | undefined, isImage = false): ReplacementSpace | undefined {
    const space = this.spaces.replace(entryAt(dict, 'ColorSpace') && dict?.get(pdfName('ColorSpace')), isImage);
    if (!space) return undefined;
    dict?.set(pdfName('ColorSpace'), space.ref);
    // Its ranges are those of Lab, which the replacement doesn't have.
    if (isImage && space.kind === 'lab' && space.initial?.length === 3) deleteEntries(dict, 'Decode');
    return space;
  }

  /** `inherited` is the state that a form is drawn in; other content starts in black. */
  private stream(ref: PDFObject | undefined, parent: PDFDict, depth: number, inherited?: State, font?: PDFDict): void {
    const stream = this.doc.context.lookup(ref);
    // The new content is stored under the reference, so a direct object can't be handled. `isNew`
    // comes last because it marks: a stream refused for its depth can still be rewritten when it
    // is reached by a shorter way.
    if (!(ref instanceof PDFRef && stream instanceof PDFStream) || depth > MAX_FORM_DEPTH || !this.isNew(ref)) return;
    const bytes = tryDecodeStream(this.doc, stream);
    if (!bytes) return;
    // Glyph procedures take their resources from their font, other streams from their own
    // dictionary.
    const resources = ensureOwnResources(font ?? stream.dict, parent);
    replaceStreamContent(this.doc, ref, stream, this.content(bytes, resources, depth, inherited));
  }

  /** What content uses without drawing it by name. */
  private resources(resources: PDFDict, depth: number, initial: State): void {
    if (!this.isNew(resources)) return;
    for (const ref of dictAt(resources, 'Pattern')?.values() ?? []) {
      const pattern = dictOf(this.doc.context.lookup(ref));
      // A shading pattern has no content, only a space to convert. A tiling pattern with
      // `PaintType` 2 takes its colour from outside; passing a state keeps `content` from putting
      // a black selection at its start.
      if (numberAt(pattern, 'PatternType') === 2) this.convertDict(dictAt(pattern, 'Shading'));
      else this.stream(ref, resources, depth + 1, numberAt(pattern, 'PaintType') === 2 ? initial : undefined);
    }
    for (const font of dictsAt(resources, 'Font')) {
      // Glyphs are given a state for the same reason: a selection of black at their start would
      // replace the colour of the text.
      for (const glyph of dictAt(font, 'CharProcs')?.values() ?? [])
        this.stream(glyph, resources, depth + 1, initial, font);
    }
  }

  /** Whether painting changes this plate: with its ink, or by knocking out what lies below. */
  private contributes({ space, values, overprint }: PaintState, overprintMode: number): boolean {
    // With an unknown space nothing can be ruled out, so the painting stays visible.
    if (!space) return true;
    // A space whose inks are all undefined marks no plate, not even by knocking out.
    if (space.inks?.every((ink) => ink === undefined)) return false;
    // Without overprint, painting also clears the plates it has no ink for, so it matters to each
    // of them.
    if (!overprint) return true;
    if (space.inks) return space.inks.some((ink) => ink === this.ink || ink === ALL_INKS);
    const position = PROCESS_INKS.indexOf(this.ink);
    // A spot ink has position -1, so overprinted process colours leave its plate alone. In mode 1
    // a device component of 0 does so too: `0 1 0 0 k` changes the plate at position 1 but not the
    // one at position 0. A picture has no values and therefore counts.
    return position >= 0 && !(space.device && overprintMode === 1 && values && !values[position]);
  }

  /** Invisible rather than cut out: clipping and the position of text must stay. */
  private hide(
    { start, end }: Omit<ContentEdit, 'text'>,
    paints: readonly Paint[],
    state: State,
    resources: PDFDict,
  ): ContentEdit[] {
    const hidden = paints.filter((paint) => !this.contributes(state[paint], state.overprintMode));
    if (hidden.length === 0) return [];
    // If everything in `paints` is hidden, both alphas become 0; text is judged by its fill alone,
    // and its outline must vanish with it. If only the fill of a filled and stroked path is
    // hidden, opaque paints give `0 1` before it and `1 1` after it.
    const alphas = (without: readonly Paint[]) => {
      const [ca, CA] = (['fill', 'stroke'] as const).map((paint) => (without.includes(paint) ? 0 : state[paint].alpha));
      return ` /${this.named(resources, 'ExtGState', `${ca} ${CA}`, this.doc.context.obj({ ca, CA }))} gs `;
    };
    return [
      { start, end: start, text: alphas(hidden.length === paints.length ? ['fill', 'stroke'] : hidden) },
      { start: end, end, text: alphas([]) },
    ];
  }

  /**
   * Needs a defined space. A fill with the values `[0]` becomes, for example, `/PV_0 cs 0 sc`;
   * without values only the space is selected.
   */
  private select({ space, values }: Color, paint: Paint, resources: PDFDict): string {
    const [select, set] = paint === 'fill' ? ['cs', 'sc'] : ['CS', 'SC'];
    const color = values ? ` ${values.map(formatPdfNumber).join(' ')} ${set}` : '';
    return `/${this.named(resources, 'ColorSpace', space!.ref, space!.ref)} ${select}${color}`;
  }

  private content(bytes: Uint8Array, resources: PDFDict, depth: number, inherited?: State): Uint8Array {
    const black = { space: this.spaces.replace(pdfName('DeviceGray')), values: [0], overprint: false, alpha: 1 };
    const initial = { fill: black, stroke: black, overprintMode: 0 };
    this.resources(resources, depth, initial);
    const edits: ContentEdit[] = [];
    // Content that starts without a colour operator would paint in plain black on every plate, so
    // black is selected explicitly in its replacement space.
    if (!inherited) {
      const text = `${this.select(black, 'fill', resources)} ${this.select(black, 'stroke', resources)}\n`;
      edits.push({ start: 0, end: 0, text });
    }
    // A `Q` with nothing saved keeps the current state.
    const saved: State[] = [];
    let state: State = inherited ?? initial;
    // Offset of the first `m` or `re` since the last painting. The alpha must be set before it,
    // because `gs` is not allowed between building a path and painting it.
    let pathStart: number | undefined;
    // Merges into the current colour, so `sc` changes the values and keeps the space selected
    // earlier.
    const setColor = (op: ContentOp, color: Partial<Color>) => {
      state = { ...state, [paintOf(op)]: { ...state[paintOf(op)], ...color } };
    };
    // The values are cleared first, so a picture or shading isn't judged by the numbers of the
    // current fill colour. Text passes the fill itself and thereby gets them back.
    const hideIn = (op: ContentOp, color: Color) =>
      edits.push(
        ...this.hide(op, ['fill'], { ...state, fill: { ...state.fill, values: undefined, ...color } }, resources),
      );

    for (const op of parseContentOps(bytes)) {
      const { operator, start, end } = op;
      const name = nameOf(op) ?? '';
      const device = DEVICE_COLORS.get(operator);
      const paints = PATH_PAINTS.get(operator);
      if (device || operator === 'cs' || operator === 'CS') {
        const space = this.spaces.replace(colorSpaceEntry(resources, device ?? name));
        // Operators such as `k` carry their numbers, while `cs` resets the colour to the initial
        // values of its space.
        const color = { space, values: device ? numbersOf(op) : space?.initial };
        setColor(op, color);
        if (space) edits.push({ start, end, text: this.select(color, paintOf(op), resources) });
      } else if (paints) {
        if (pathStart !== undefined) edits.push(...this.hide({ start: pathStart, end }, paints, state, resources));
        pathStart = undefined;
      } else if (operator === 'm' || operator === 're') pathStart ??= start;
      else if (SHOWS_TEXT.has(operator)) hideIn(op, state.fill);
      else if (operator === 'q') saved.push(state);
      else if (operator === 'Q') state = saved.pop() ?? state;
      else if (/^scn?$/i.test(operator)) setColor(op, { values: numbersOf(op) });
      else if (operator === 'gs') state = withSettings(state, dictAt(dictAt(resources, 'ExtGState'), name));
      else if (operator === 'sh') hideIn(op, { space: this.convertDict(dictAt(dictAt(resources, 'Shading'), name)) });
      else if (operator === 'BI') edits.push(...this.inlineImage(bytes, op, resources));
      else if (operator === 'Do') {
        const objects = dictAt(resources, 'XObject');
        const object = dictAt(objects, name);
        // An image mask has no colours of its own and is painted in the current fill, so that
        // decides whether it shows.
        if (hasName(object, 'Subtype', 'Image'))
          hideIn(op, flagAt(object, 'ImageMask') ? state.fill : { space: this.convertDict(object, true) });
        else this.stream(objects?.get(pdfName(name)), resources, depth + 1, drawnIn(state, object));
      }
    }
    // Only now are the bytes changed; earlier splicing would shift the offsets of the operators
    // still to come.
    return spliceContent(bytes, edits);
  }

  /**
   * Rewrites the head from `BI` to `ID` and leaves the samples as they are. If the end of the head
   * isn't found, the picture stays unchanged.
   */
  private inlineImage(bytes: Uint8Array, op: ContentOp, resources: PDFDict): ContentEdit[] {
    const [head] = op.operands;
    const end = inlineImageHeadEnd(bytes, op);
    if (head?.type !== 'dict' || end === undefined) return [];
    // In an array only the second item, the base of an indexed space, is replaced: `[/I /CMYK 0
    // <33000099>]` keeps its lookup string and gets a new name in place of `/CMYK`.
    const replaced = (space: ContentOperand): ContentOperand => {
      if (space.type === 'array')
        return { ...space, items: space.items.map((item, at) => (at === 1 ? replaced(item) : item)) };
      const ref = space.type === 'name' && this.spaces.replace(colorSpaceEntry(resources, space.value), true)?.ref;
      return ref ? { type: 'name', value: this.named(resources, 'ColorSpace', ref, ref) } : space;
    };
    const entries = head.entries.flatMap(([key, value]): ContentOperand[] => [
      { type: 'name', value: key },
      key === 'CS' || key === 'ColorSpace' ? replaced(value) : value,
    ]);
    return [{ start: op.start, end, text: `BI ${entries.map(serializeOperand).join(' ')} ID` }];
  }
}

/** A form is rewritten once, for the state of its first drawing. A group starts opaque and is faded as a whole. */
function drawnIn(state: State, form: PDFDict | undefined): State {
  // Without a group, the parts of the form are painted one by one with the alpha of the page, so
  // the state carries over whole.
  if (!entryAt(form, 'Group')) return state;
  return { ...state, fill: { ...state.fill, alpha: 1 }, stroke: { ...state.stroke, alpha: 1 } };
}
