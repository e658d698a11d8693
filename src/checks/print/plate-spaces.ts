/** For one plate: colour spaces with the components of the page's own, which draw in gray how much of its ink they hold. */

import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { dictOf, entryAt, numberArray } from '../../pdf/objects/dict-entries.ts';
import { type ColorSpace, colorModel, readColorSpace } from '../../pdf/resources/color-space.ts';
import { ALL_INKS, BLACK, inkOfColorant, PROCESS_INKS } from './inks.ts';

export interface ReplacementSpace {
  kind: 'cmyk' | 'rgb' | 'gray' | 'lab' | 'named';
  ref: PDFRef;
  /** The colour that selecting the source space sets; the replacement alone would start at full tint. */
  initial?: readonly number[];
  /** True only for DeviceCMYK, whose empty components may leave a plate alone. */
  device: boolean;
  /** Kind `named`: the ink of each component; undefined for one that never marks. */
  inks?: readonly (string | undefined)[];
}

const MAX2 = '2 copy lt { exch } if pop';
const RGB_PICKS = ['pop pop', 'pop exch pop', '3 1 roll pop pop'];

/** A calculator function from the components to gray: 0 is full ink. Lab takes its lightness up to `white`. */
function separationFunction(
  { kind, inks }: Pick<ReplacementSpace, 'kind' | 'inks'>,
  n: number,
  ink: string,
  white: number,
): string {
  const pops = 'pop '.repeat(n);
  const blank = `{ ${pops}1 }`;
  const select = (at: number) => (at < 0 ? blank : `{ ${n - 1 - at} index 1 exch sub ${n + 1} 1 roll ${pops}}`);
  const process = PROCESS_INKS.indexOf(ink);
  switch (kind) {
    case 'cmyk':
      return select(process);
    case 'named':
      return select(inks!.findIndex((name) => name === ink || name === ALL_INKS));
    case 'gray':
      return ink === BLACK ? '{ }' : blank;
    case 'lab':
      return ink === BLACK ? `{ pop pop ${white} div }` : blank;
    case 'rgb':
      if (ink === BLACK) return `{ ${MAX2} ${MAX2} }`;
      if (process < 0) return blank;
      return `{ 3 copy ${MAX2} ${MAX2} 0.00001 add 4 1 roll ${RGB_PICKS[process]} 0.00001 add exch div }`;
  }
}

export class PlateSpaces {
  /** Where the plate's ink is a spot colour: a space that holds it, and the colour that is this ink alone. */
  swatch: { space: PDFObject; values: number[] } | undefined;
  private readonly doc: PDFDocument;
  private readonly ink: string;
  private readonly forColors = new Map<PDFObject | undefined, ReplacementSpace | undefined>();
  private readonly forSamples = new Map<PDFObject | undefined, ReplacementSpace | undefined>();

  constructor(doc: PDFDocument, ink: string) {
    this.doc = doc;
    this.ink = ink;
  }

  /**
   * Undefined for what has no replacement; a replacement stands for itself. `isImage` matters for Lab: the samples of a
   * picture arrive as 0 to 1, not in the space's own range.
   */
  replace(value: PDFObject | undefined, isImage = false): ReplacementSpace | undefined {
    const known = isImage ? this.forSamples : this.forColors;
    if (!known.has(value)) {
      const made = this.make(readColorSpace(this.doc, value), isImage);
      known.set(value, made);
      if (made) known.set(made.ref, made);
    }
    return known.get(value);
  }

  private make(space: ColorSpace | undefined, isImage: boolean): ReplacementSpace | undefined {
    const { context } = this.doc;
    if (!space) return undefined;
    if (space.family === 'Indexed' || space.family === 'Pattern') {
      const isIndexed = space.family === 'Indexed';
      const base = this.make(space.base, isIndexed);
      if (!base) return undefined;
      const ref = context.register(context.obj([space.family, base.ref, ...space.array!.asArray().slice(2)]));
      return { ...base, ref, initial: isIndexed ? [0] : undefined, device: false };
    }
    const kind = space.names ? 'named' : (colorModel(space) ?? 'lab');
    const inks = space.names?.map((name) => name && inkOfColorant(name));
    const n = space.components || 3;
    if (inks?.includes(this.ink))
      this.swatch ??= { space: space.array!, values: inks.map((ink) => Number(ink === this.ink)) };

    const hasOwnRange = kind === 'lab' && !isImage;
    const range = numberArray(entryAt(dictOf(space.array?.lookup(1)), 'Range'), 4) ?? [-100, 100, -100, 100];
    const Domain = hasOwnRange ? [0, 100, ...range] : Array.from({ length: 2 * n }, (_, index) => index % 2);
    const code = separationFunction({ kind, inks }, n, this.ink, Domain[1]);
    const tint = context.register(context.stream(code, { FunctionType: 4, Domain, Range: [0, 1] }));
    const colorants = Array.from({ length: n }, (_, index) => `PV${index}`);
    const array =
      n === 1 ? ['Separation', colorants[0], 'DeviceGray', tint] : ['DeviceN', colorants, 'DeviceGray', tint];
    const initial = kind === 'cmyk' ? [0, 0, 0, 1] : colorants.map(() => Number(kind === 'named'));
    return { kind, ref: context.register(context.obj(array)), initial, device: space.family === 'DeviceCMYK', inks };
  }
}
