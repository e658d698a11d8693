/** Says what the document's device colours mean: by the output intent, and by default profiles for what that leaves. */

import {
  getDefaultSRGBProfile,
  type PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  type PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import cmykProfileUrl from 'pdfjs-dist/iccs/CGATS001Compat-v2-micro.icc?url';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readAsset } from '../../formats/read-asset.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  dictsAt,
  ensureDict,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { readColorSpace } from '../../pdf/resources/color-space.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { readIccHeader } from '../pdfx/print-profile.ts';

const PROFILE = pdfName('DestOutputProfile');
/** None paints nothing. */
const KNOWN_INKS = ['Cyan', 'Magenta', 'Yellow', 'Black', 'None'].map(pdfName);

/** "RGB", "CMYK" or "GRAY"; undefined for an intent whose profile PDF/A doesn't take. */
function intentSpace(doc: PDFDocument, intent: PDFDict): string | undefined {
  const header = readIccHeader(tryDecodeStream(doc, intent.get(PROFILE)) ?? new Uint8Array());
  const isUsable = header && header.version < 5 && ['prtr', 'mntr'].includes(header.deviceClass);
  return isUsable && ['RGB', 'CMYK', 'GRAY'].includes(header.colorSpace) ? header.colorSpace : undefined;
}

const embedProfile = ({ context }: PDFDocument, bytes: Uint8Array, N: number) =>
  context.register(context.flateStream(bytes, { N }));

/** A document that names its profile keeps it, since its colours were chosen for it; others get sRGB. Gives the space. */
function setArchiveIntent(doc: PDFDocument): string {
  const { context } = doc;
  const usable = dictsAt(doc.catalog, 'OutputIntents').filter((intent) => intentSpace(doc, intent));
  const isArchival = (intent: PDFDict) => hasName(intent, 'S', 'GTS_PDFA1');
  const name = PDFString.of('sRGB IEC61966-2.1');
  const own =
    (usable.find(isArchival) ?? usable.at(0))?.clone() ??
    context.obj({
      Type: 'OutputIntent',
      OutputConditionIdentifier: name,
      Info: name,
      DestOutputProfile: embedProfile(doc, getDefaultSRGBProfile(), 3),
    });
  own.set(pdfName('S'), pdfName('GTS_PDFA1'));
  const intents = [own, ...usable.filter((intent) => !isArchival(intent) && intent.get(PROFILE) === own.get(PROFILE))];
  for (const intent of intents) deleteEntries(intent, 'DestOutputProfileRef');
  doc.catalog.set(pdfName('OutputIntents'), context.obj(intents));
  return usable.length > 0 ? intentSpace(doc, own)! : 'RGB';
}

/**
 * Sets the output intent, and gives the function that adds the default profiles to a resource dictionary. They are a
 * few kilobytes, and adding them everywhere is quicker and surer than reading all content for device colours.
 */
export async function describeArchiveColors(doc: PDFDocument): Promise<(resources: PDFDict) => void> {
  const covered = setArchiveIntent(doc);
  const space = (bytes: Uint8Array, N: number) =>
    doc.context.register(doc.context.obj(['ICCBased', embedProfile(doc, bytes, N)]));
  const defaults = new Map<string, PDFRef>();
  if (covered !== 'RGB') defaults.set('DefaultRGB', space(getDefaultSRGBProfile(), 3));
  // The profile by which the program itself shows CMYK.
  if (covered !== 'CMYK') defaults.set('DefaultCMYK', space(await readAsset(cmykProfileUrl, 'Das Farbprofil'), 4));
  walkDicts(doc, (dict) => {
    // The inks of a print file name their device space in a place that no resources reach.
    const process = dictAt(dict, 'Process');
    const described = defaults.get(nameAt(process, 'ColorSpace')?.replace('Device', 'Default') ?? '');
    if (described) process?.set(pdfName('ColorSpace'), described);
    // A gradient used as a colour has no resources, so its own space must say what it means.
    const ofGradient =
      numberAt(dict, 'ShadingType') && defaults.get(nameAt(dict, 'ColorSpace')?.replace('Device', 'Default') ?? '');
    if (ofGradient) dict.set(pdfName('ColorSpace'), ofGradient);
    // Forbidden beside a profile for CMYK, and without meaning there.
    if (defaults.has('DefaultCMYK') && numberAt(dict, 'OPM') === 1) dict.set(pdfName('OPM'), doc.context.obj(0));
  });
  return (resources) => {
    const spaces = ensureDict(resources, 'ColorSpace');
    for (const [name, ref] of defaults) if (!entryAt(spaces, name)) spaces.set(pdfName(name), ref);
  };
}

/** Everywhere a colour space can stand outside content. */
const SPACE_KEYS = ['ColorSpace', 'CS'];

/** Every mixed colour of the document with those of its inks that nothing describes by themselves. */
function eachUndescribedInk(doc: PDFDocument, visit: (space: PDFArray, inks: (PDFObject | undefined)[]) => void): void {
  const look = (value: PDFObject | undefined) => {
    for (let space = readColorSpace(doc, value); space; space = space.base) {
      if (space.family !== 'DeviceN' || !space.array) continue;
      const attributes = dictOf(itemsOf(space.array)[4]);
      const components = itemsOf(entryAt(dictAt(attributes, 'Process'), 'Components'));
      const described = new Set([...KNOWN_INKS, ...components]);
      const isDescribed = (ink: PDFObject | undefined) =>
        ink instanceof PDFName && (described.has(ink) || dictAt(attributes, 'Colorants')?.has(ink));
      visit(
        space.array,
        itemsOf(space.array.lookup(1)).filter((ink) => !isDescribed(ink)),
      );
    }
  };
  walkDicts(doc, (dict) => {
    for (const key of SPACE_KEYS) {
      const value = entryAt(dict, key);
      for (const space of value instanceof PDFDict ? value.values() : [value]) look(space);
    }
  });
}

/** The program that mixes all inks, for one of them alone: the others are put beside it as nothing. */
function inkAlone(doc: PDFDocument, mix: PDFObject | undefined, index: number, count: number): PDFRef | undefined {
  const stream = doc.context.lookup(mix);
  const program =
    stream instanceof PDFStream && numberAt(stream.dict, 'FunctionType') === PROGRAM && tryDecodeStream(doc, stream);
  if (!program) return undefined;
  const body = decodeLatin1(program).replace(/^\s*\{/, '');
  const alone = `{ ${'0 exch '.repeat(index)}${'0 '.repeat(count - index - 1)}${body}`;
  const Range = entryAt((stream as PDFStream).dict, 'Range')!;
  return doc.context.register(doc.context.flateStream(alone, { FunctionType: PROGRAM, Domain: [0, 1], Range }));
}

const PROGRAM = 4;

/** Readers that lack an ink must know how it looks; where a mixed colour tells, that is written down for the ink. */
export function describeInks(doc: PDFDocument): void {
  eachUndescribedInk(doc, (space, missing) => {
    const { context } = doc;
    const names = itemsOf(space.lookup(1));
    for (const [index, name] of names.entries()) {
      if (!(name instanceof PDFName && missing.includes(name))) continue;
      const alone = inkAlone(doc, space.get(3), index, names.length);
      if (!alone) continue;
      const attributes = dictOf(space.size() > 4 ? space.lookup(4) : undefined) ?? context.obj({});
      if (space.size() < 5) space.push(attributes);
      ensureDict(attributes, 'Colorants').set(name, context.obj([pdfName('Separation'), name, space.get(2), alone]));
    }
  });
}

/** The inks that stay without a description; readers that lack them would show another colour. `idle` ones don't count. */
export function undescribedInks(doc: PDFDocument, idle: ReadonlySet<PDFObject>): string[] {
  const missing = new Set<string>();
  eachUndescribedInk(doc, (space, inks) => {
    if (idle.has(space)) return;
    for (const ink of inks)
      missing.add(ink instanceof PDFName ? new TextDecoder().decode(ink.asBytes()) : 'Farbe ohne Namen');
  });
  return [...missing];
}
