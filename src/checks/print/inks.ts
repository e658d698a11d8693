/** The inks of a press, and which of them a colour space asks for. */

import type { ColorSpace } from '../../pdf/resources/color-space.ts';
import { colorModel } from '../../pdf/resources/color-space.ts';

export const PROCESS_INKS = ['Cyan', 'Magenta', 'Gelb', 'Schwarz'];
export const BLACK = 'Schwarz';

const PROCESS_INK_NAMES = new Map([
  ['Yellow', 'Gelb'],
  ['Black', BLACK],
]);

/** From 0 to 255. */
export type InkColor = readonly [red: number, green: number, blue: number];

export const INK_DISPLAY_COLORS = new Map<string, InkColor>([
  ['Cyan', [0, 160, 227]],
  ['Magenta', [229, 0, 126]],
  ['Gelb', [255, 237, 0]],
  [BLACK, [29, 29, 27]],
]);

/** The colourant that marks every plate. */
export const ALL_INKS = 'All';

/** A colour without an ink of its own: the print shop converts it with its profile. */
export const CONVERTED = Symbol('converted');

/** Undefined for the colourant that never marks. */
export function inkOfColorant(name: string): string | undefined {
  return name === 'None' ? undefined : (PROCESS_INK_NAMES.get(name) ?? name);
}

export interface SpaceInks {
  /** By component; undefined where one puts no ink on any plate. */
  inks: readonly (string | typeof CONVERTED | undefined)[];
  /** How a value is read: gray counts from black, the others from no ink. */
  kind: 'cmyk' | 'gray' | 'separation' | 'other';
}

export function inksOfColorSpace(space: ColorSpace | undefined): SpaceInks {
  if (space?.names) {
    if (space.family === 'Separation' && space.names[0] === ALL_INKS) return { inks: PROCESS_INKS, kind: 'separation' };
    return {
      inks: space.names.map((name) => (name === undefined ? CONVERTED : inkOfColorant(name))),
      kind: 'separation',
    };
  }
  if (space?.family === 'Indexed') return { inks: inksOfColorSpace(space.base).inks, kind: 'other' };
  // A pattern without a base brings its own colours.
  if (space?.family === 'Pattern') return space.base ? inksOfColorSpace(space.base) : { inks: [], kind: 'other' };
  const model = space?.family === 'CalGray' && space.array ? undefined : colorModel(space);
  if (model === 'cmyk') return { inks: PROCESS_INKS, kind: model };
  return model === 'gray' ? { inks: [BLACK], kind: model } : { inks: [CONVERTED], kind: 'other' };
}

export function colorKind(space: ColorSpace | undefined): ReturnType<typeof colorModel> {
  return colorModel(space?.family === 'Indexed' ? space.base : space);
}

/** The process inks in their order, then the others by name. */
export function sortInks(inks: ReadonlySet<string>): string[] {
  return [
    ...PROCESS_INKS.filter((ink) => inks.has(ink)),
    ...[...inks].filter((ink) => !PROCESS_INKS.includes(ink)).sort(),
  ];
}
