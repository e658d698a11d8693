/** The interface's own typeface for every text the program writes into a document. There is no italic. */

import type { PDFDocument, PDFFont } from '@cantoo/pdf-lib';
import { readAsset } from '../../formats/read-asset.ts';
import { embedSubset } from './embed-subset.ts';

type AppFontWeight = 'regular' | 'semibold' | 'bold';

const FONT_URLS: Record<AppFontWeight, () => Promise<{ default: string }>> = {
  regular: () => import('@expo-google-fonts/manrope/400Regular/Manrope_400Regular.ttf?url'),
  semibold: () => import('@expo-google-fonts/manrope/600SemiBold/Manrope_600SemiBold.ttf?url'),
  bold: () => import('@expo-google-fonts/manrope/700Bold/Manrope_700Bold.ttf?url'),
};

/** Only the letters used are written. Each document holds a weight once, however often it is asked for. */
export function embedAppFont(doc: PDFDocument, weight: AppFontWeight = 'regular'): Promise<PDFFont> {
  return embedSubset(doc, weight, async () =>
    readAsset((await FONT_URLS[weight]()).default, 'Die Schrift des Programms'),
  );
}

/** The weight of a font in the program's own typeface, as it stands in documents that the program has made. */
export function appFontWeight(baseFont: string): AppFontWeight | undefined {
  const name = /Manrope-(Regular|SemiBold|Bold)/.exec(baseFont);
  return name ? (name[1].toLowerCase() as AppFontWeight) : undefined;
}
