/** Colour spaces as a file holds them, read into one record. What a space means for print or size is left to callers. */

import { PDFArray, type PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { resolveObject } from '../object-readers.ts';
import { dictAt, dictOf, itemsOf, numberAt, pdfName } from '../objects/dict-entries.ts';
import { readableText } from '../pdf-strings.ts';

/** The families whose number of components is fixed. */
const COMPONENTS = { DeviceGray: 1, DeviceRGB: 3, DeviceCMYK: 4, CalGray: 1, CalRGB: 3, Lab: 3 };

type ColorFamily = keyof typeof COMPONENTS | 'ICCBased' | 'Indexed' | 'Pattern' | 'Separation' | 'DeviceN';

export interface ColorSpace {
  family: ColorFamily;
  /** How many numbers make a colour; 0 for a profile that doesn't say and for a pattern that brings its own colours. */
  components: number;
  /** What an indexed space or a pattern is based on; the alternate of a Separation or DeviceN. */
  base?: ColorSpace;
  /** Separation and DeviceN: the colourant of each component; undefined for an entry that is no name. */
  names?: (string | undefined)[];
  /** Absent for a space given by its name. */
  array?: PDFArray;
}

/** Arrays inside arrays; ends a space that contains itself. */
const MAX_DEPTH = 5;

/** Inline images may abbreviate. */
const SHORT_NAMES = new Map([
  ['G', 'DeviceGray'],
  ['RGB', 'DeviceRGB'],
  ['CMYK', 'DeviceCMYK'],
  ['I', 'Indexed'],
]);

export const fullSpaceName = (name: string) => SHORT_NAMES.get(name) ?? name;

function spaceOfName(name: string): ColorSpace | undefined {
  const family = fullSpaceName(name);
  if (family === 'Pattern') return { family, components: 0 };
  if (!Object.hasOwn(COMPONENTS, family)) return undefined;
  return { family: family as ColorFamily, components: COMPONENTS[family as keyof typeof COMPONENTS] };
}

const colorantName = (value: PDFObject | undefined) => (value instanceof PDFName ? readableText(value) : undefined);

/** From a name, an array or a reference to one; undefined for what is absent or no colour space. */
export function readColorSpace(doc: PDFDocument, value: PDFObject | undefined, depth = 0): ColorSpace | undefined {
  const array = resolveObject(doc, value);
  if (array instanceof PDFName) return spaceOfName(array.decodeText());
  if (!(array instanceof PDFArray) || depth >= MAX_DEPTH) return undefined;
  const [first, second, third] = itemsOf(array);
  if (!(first instanceof PDFName)) return undefined;
  const family = fullSpaceName(first.decodeText());
  switch (family) {
    case 'ICCBased':
      return { family, components: numberAt(dictOf(second), 'N') ?? 0, array };
    case 'Indexed':
      return { family, components: 1, base: readColorSpace(doc, second, depth + 1), array };
    case 'Pattern': {
      const base = readColorSpace(doc, second, depth + 1);
      return { family, components: base?.components ?? 0, base, array };
    }
    case 'Separation':
    case 'DeviceN': {
      const isList = family === 'DeviceN' && second instanceof PDFArray;
      const names = isList
        ? itemsOf(second).map(colorantName)
        : [family === 'DeviceN' ? undefined : colorantName(second)];
      return { family, components: names.length, names, base: readColorSpace(doc, third, depth + 1), array };
    }
    default: {
      const space = spaceOfName(family);
      return space && { ...space, array };
    }
  }
}

/** What a name in content stands for, as stored: a device space or Pattern, else an entry of the resources. */
export function colorSpaceEntry(resources: PDFDict | undefined, name: string): PDFObject | undefined {
  const isBuiltIn = ['DeviceGray', 'DeviceRGB', 'DeviceCMYK', 'Pattern'].includes(name);
  const entry = isBuiltIn ? undefined : dictAt(resources, 'ColorSpace')?.get(pdfName(name));
  return entry ?? (spaceOfName(name) && pdfName(fullSpaceName(name)));
}

/** Grey, RGB or CMYK, whether for a device, calibrated or by a profile. A profile that doesn't say counts as RGB. */
export function colorModel(space: ColorSpace | undefined): 'gray' | 'rgb' | 'cmyk' | undefined {
  if (!space || !/^(Device(Gray|RGB|CMYK)|Cal|ICC)/.test(space.family)) return undefined;
  if (space.components === 1) return 'gray';
  return space.components === 4 ? 'cmyk' : 'rgb';
}
