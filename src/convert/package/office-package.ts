/**
 * The package that office files are: a ZIP with XML parts and pictures. Everything in it is foreign input, so sizes are
 * checked before anything is unpacked, and a part that isn't well-formed counts as missing.
 */

import { unzipSync } from 'fflate';
import { decodeXmlFile } from '../../formats/text-decoding.ts';
import { parseXml } from '../../formats/xml.ts';
import { ConversionError, type ImageType } from '../flow-document.ts';
import { Gaps } from '../gaps.ts';
import { parseInPieces } from './parse-in-pieces.ts';
import { pictureType } from './picture-type.ts';

const MEBIBYTE = 2 ** 20;
const PART_LIMIT = 128 * MEBIBYTE;
const PACKAGE_LIMIT = 1024 * MEBIBYTE;
const TOO_LARGE = 'Die Datei ist ausgepackt zu groß, um sie umzuwandeln.';

const NAMESPACES = {
  w: 'http://schemas.openxmlformats.org/wordprocessingml/2006/main',
  w14: 'http://schemas.microsoft.com/office/word/2010/wordml',
  r: 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
  a: 'http://schemas.openxmlformats.org/drawingml/2006/main',
  wp: 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing',
  p: 'http://schemas.openxmlformats.org/presentationml/2006/main',
  s: 'http://schemas.openxmlformats.org/spreadsheetml/2006/main',
  m: 'http://schemas.openxmlformats.org/officeDocument/2006/math',
  xdr: 'http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing',
  mc: 'http://schemas.openxmlformats.org/markup-compatibility/2006',
  c: 'http://schemas.openxmlformats.org/drawingml/2006/chart',
  dgm: 'http://schemas.openxmlformats.org/drawingml/2006/diagram',
  dsp: 'http://schemas.microsoft.com/office/drawing/2008/diagram',
  v: 'urn:schemas-microsoft-com:vml',
  dc: 'http://purl.org/dc/elements/1.1/',
  office: 'urn:oasis:names:tc:opendocument:xmlns:office:1.0',
  text: 'urn:oasis:names:tc:opendocument:xmlns:text:1.0',
  table: 'urn:oasis:names:tc:opendocument:xmlns:table:1.0',
  draw: 'urn:oasis:names:tc:opendocument:xmlns:drawing:1.0',
  drawooo: 'http://openoffice.org/2010/draw',
  loext: 'urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0',
  chart: 'urn:oasis:names:tc:opendocument:xmlns:chart:1.0',
  number: 'urn:oasis:names:tc:opendocument:xmlns:datastyle:1.0',
  calcext: 'urn:org:documentfoundation:names:experimental:calc:xmlns:calcext:1.0',
  style: 'urn:oasis:names:tc:opendocument:xmlns:style:1.0',
  fo: 'urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0',
  svg: 'urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0',
  presentation: 'urn:oasis:names:tc:opendocument:xmlns:presentation:1.0',
  xlink: 'http://www.w3.org/1999/xlink',
} as const;

type Prefix = keyof typeof NAMESPACES;
/** An element or attribute as the formats' own texts write it, such as "w:pPr", whatever prefix a file uses. */
export type XmlName = `${Prefix}:${string}`;

/** The strict form of the same formats differs in nothing that is read here but its namespaces. */
const STRICT_NAMESPACES: Record<string, string> = {
  'http://purl.oclc.org/ooxml/wordprocessingml/main': NAMESPACES.w,
  'http://purl.oclc.org/ooxml/officeDocument/relationships': NAMESPACES.r,
  'http://purl.oclc.org/ooxml/drawingml/main': NAMESPACES.a,
  'http://purl.oclc.org/ooxml/drawingml/wordprocessingDrawing': NAMESPACES.wp,
  'http://purl.oclc.org/ooxml/drawingml/chart': NAMESPACES.c,
  'http://purl.oclc.org/ooxml/drawingml/diagram': NAMESPACES.dgm,
  'http://purl.oclc.org/ooxml/drawingml/spreadsheetDrawing': NAMESPACES.xdr,
  'http://purl.oclc.org/ooxml/presentationml/main': NAMESPACES.p,
  'http://purl.oclc.org/ooxml/spreadsheetml/main': NAMESPACES.s,
  'http://purl.oclc.org/ooxml/officeDocument/math': NAMESPACES.m,
};

const split = new Map<XmlName, [namespace: string, local: string]>();

function splitName(name: XmlName): [namespace: string, local: string] {
  let parts = split.get(name);
  if (!parts) {
    const colon = name.indexOf(':');
    parts = [NAMESPACES[name.slice(0, colon) as Prefix], name.slice(colon + 1)];
    split.set(name, parts);
  }
  return parts;
}

type Maybe<T> = T | null | undefined;

export function isElement(node: Node): node is Element {
  return node.nodeType === 1;
}

export function isNamed(element: Element, name: XmlName): boolean {
  const [namespace, local] = splitName(name);
  return element.localName === local && element.namespaceURI === namespace;
}

export function isIn(element: Element, prefix: Prefix): boolean {
  return element.namespaceURI === NAMESPACES[prefix];
}

/** The first child of that name. */
export function child(parent: Maybe<Element>, name: XmlName): Element | undefined {
  for (let element = parent?.firstElementChild; element; element = element.nextElementSibling) {
    if (isNamed(element, name)) return element;
  }
  return undefined;
}

export function children(parent: Maybe<Element>, name: XmlName): Element[] {
  return parent ? Array.from(parent.children).filter((element) => isNamed(element, name)) : [];
}

/** The first element of that name at any depth. */
export function below(parent: Maybe<Element>, name: XmlName): Element | undefined {
  return parent?.getElementsByTagNameNS(...splitName(name))[0];
}

export function allBelow(parent: Maybe<Element>, name: XmlName): Element[] {
  return parent ? Array.from(parent.getElementsByTagNameNS(...splitName(name))) : [];
}

/** Some writers leave the namespace of attributes out. */
export function attribute(element: Maybe<Element>, name: XmlName): string | undefined {
  if (!element) return undefined;
  const [namespace, local] = splitName(name);
  return element.getAttributeNS(namespace, local) ?? element.getAttribute(name) ?? undefined;
}

export function textOf(element: Maybe<Element>): string | undefined {
  return element?.textContent?.trim() || undefined;
}

interface Relationship {
  type: string;
  target: string;
  external: boolean;
}

/** "../media/a.png" seen from "ppt/slides" is "ppt/media/a.png". */
function resolvePath(folder: string, target: string): string {
  if (target.startsWith('/')) return target.slice(1);
  const path = folder ? folder.split('/') : [];
  for (const step of target.split('/')) {
    if (step === '..') path.pop();
    else if (step !== '.') path.push(step);
  }
  return path.join('/');
}

export interface OfficePackage {
  /** The part that the package calls its document. */
  main: string;
  /** The path of a part that the main one refers to, such as "styles", else its usual one. */
  besideMain(kind: string): string;
  has(path: string): boolean;
  /** The root element; undefined for a part that is missing or isn't well-formed. */
  part(path: string): Element | undefined;
  /** For a part that the file refers to: if it can't be read, it is noted as missing under this name. */
  needed(path: string | undefined, name: string): Element | undefined;
  gaps: Gaps;
  /** What a part refers to, by id, with paths from the package's root. */
  relationships(path: string): Map<string, Relationship>;
  /** The first that browsers can show; files may hold a picture in several formats. Null, and noted as missing, when there is none. */
  picture(...paths: string[]): { bytes: Uint8Array; type: ImageType } | null;
}

/** Only what readers look at: XML, references and pictures, whatever their ending. */
const NEEDED = /\.(xml|rels|vml|png|jpe?g|gif|bmp|webp)$|(^|\/)(media|Pictures|ObjectReplacements)\/[^/]+$/i;
const SOUNDS_AND_FILMS = /\.(mp[34]|m4[av]|mpe?g|mov|avi|wm[av]|wav|aac|ogg|webm)$/i;

/** In bytes. */
const LARGE_PART = 500_000;

/** A part whose packed bytes are damaged comes out empty. */
function unpack(bytes: Uint8Array, message: string): Record<string, Uint8Array> {
  const names: string[] = [];
  let total = 0;
  try {
    unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (!NEEDED.test(name) || SOUNDS_AND_FILMS.test(name)) return false;
        total += originalSize;
        if (originalSize > PART_LIMIT || total > PACKAGE_LIMIT) throw new ConversionError(TOO_LARGE);
        names.push(name);
        return false;
      },
    });
  } catch (error) {
    if (error instanceof ConversionError) throw error;
    throw new ConversionError(message, { cause: error });
  }
  const wanted = new Set(names);
  try {
    return unzipSync(bytes, { filter: ({ name }) => wanted.has(name) });
  } catch {
    return Object.fromEntries(names.map((name) => [name, unpackOne(bytes, name)]));
  }
}

function unpackOne(bytes: Uint8Array, wanted: string): Uint8Array {
  try {
    return unzipSync(bytes, { filter: ({ name }) => name === wanted })[wanted];
  } catch {
    return new Uint8Array();
  }
}

/** What is missing when a part that nobody asked for by name is damaged. Titles and settings aren't missed. */
const PART_NAMES: [path: RegExp, name: string][] = [
  [/sharedStrings[^/]*\.xml$/i, 'Texte in Zellen'],
  [/^xl\/styles[^/]*\.xml$/i, 'Formate von Zahlen und Daten'],
  [/styles[^/]*\.xml$/i, 'Formatvorlagen'],
  [/numbering[^/]*\.xml$/i, 'Nummerierungen'],
  [/(footnotes|endnotes)[^/]*\.xml$/i, 'Fußnoten'],
  [/slide(Layout|Master)s\//i, 'Folienvorlage'],
  [/\.rels$/i, 'Links und Bilder'],
];

function textIn(bytes: Uint8Array): string {
  let text = decodeXmlFile(bytes);
  // Tables in shapes, which OpenDocument itself doesn't have.
  if (text.includes('<loext:table')) text = text.replace(/<(\/?)loext:table/g, '<$1table:table');
  if (text.includes('http://purl.oclc.org/ooxml/')) {
    text = text.replace(
      /(xmlns(?::[\w.-]+)?\s*=\s*["'])(http:\/\/purl\.oclc\.org\/ooxml\/[^"']*)/g,
      (all, start, uri) => (Object.hasOwn(STRICT_NAMESPACES, uri) ? start + STRICT_NAMESPACES[uri] : all),
    );
  }
  return text;
}

function entriesOf(bytes: Uint8Array, message: string): Map<string, Uint8Array> {
  if (bytes[0] === 0xd0 && bytes[1] === 0xcf) {
    throw new ConversionError('Die Datei ist mit einem Kennwort geschützt oder hat ein altes Office-Format.');
  }
  const entries = new Map(Object.entries(unpack(bytes, message)));
  // Some writers begin paths with a slash or use backslashes.
  for (const [path, entry] of [...entries]) {
    const plain = path.replaceAll('\\', '/').replace(/^\//, '');
    if (!entries.has(plain)) entries.set(plain, entry);
  }
  return entries;
}

type Parts = Map<string, Element | undefined>;

/** Fails with `message` when the bytes are no package or its main part is missing. Most have that at `usualMain`. */
export function openPackage(bytes: Uint8Array, usualMain: string, message: string, gaps = new Gaps()): OfficePackage {
  return packageOf(entriesOf(bytes, message), new Map(), usualMain, message, gaps);
}

/** The same for spreadsheets, whose long lists of rows would hold the window. */
export async function openLargePackage(
  bytes: Uint8Array,
  usualMain: string,
  message: string,
  gaps = new Gaps(),
): Promise<OfficePackage> {
  const entries = entriesOf(bytes, message);
  const parts: Parts = new Map();
  for (const [path, entry] of entries) {
    const root = entry.length > LARGE_PART && path.endsWith('.xml') ? await parseInPieces(textIn(entry)) : undefined;
    if (root) parts.set(path, root);
  }
  return packageOf(entries, parts, usualMain, message, gaps);
}

function packageOf(
  entries: ReadonlyMap<string, Uint8Array>,
  parts: Parts,
  usualMain: string,
  message: string,
  gaps: Gaps,
): OfficePackage {
  const opened: OfficePackage = {
    main: usualMain,
    besideMain(kind) {
      const named = [...opened.relationships(opened.main).values()].find(({ type }) => type.endsWith(`/${kind}`));
      return named && entries.has(named.target) ? named.target : usualMain.replace(/[^/]+$/, `${kind}.xml`);
    },
    has: (path) => entries.has(path),
    part(path) {
      if (!parts.has(path)) {
        const entry = entries.get(path);
        const root = entry && parseXml(textIn(entry));
        parts.set(path, root);
        const name = entry && !root && PART_NAMES.find(([pattern]) => pattern.test(path))?.[1];
        if (name) gaps.note(name);
      }
      return parts.get(path);
    },
    needed(path, name) {
      const root = path === undefined ? undefined : opened.part(path);
      if (!root) gaps.note(name);
      return root;
    },
    gaps,
    relationships(path) {
      const slash = path.lastIndexOf('/');
      const folder = path.slice(0, Math.max(0, slash));
      const references = opened.part(`${folder && `${folder}/`}_rels/${path.slice(slash + 1)}.rels`);
      const list = references ? Array.from(references.getElementsByTagNameNS('*', 'Relationship')) : [];
      return new Map(
        list.map((relationship) => {
          const target = relationship.getAttribute('Target') ?? '';
          const external = relationship.getAttribute('TargetMode') === 'External';
          return [
            relationship.getAttribute('Id') ?? '',
            {
              type: relationship.getAttribute('Type') ?? '',
              target: external ? target : resolvePath(folder, target),
              external,
            },
          ];
        }),
      );
    },
    picture(...paths) {
      for (const path of paths) {
        const entry = entries.get(path);
        const type = entry && pictureType(entry);
        if (type) return { bytes: entry, type };
      }
      if (paths.length === 0) return null;
      const format = /\.(emf|wmf|svg|tiff?|wdp)$/i.exec(paths[0])?.[1].toUpperCase();
      gaps.note('Bild', format ?? (entries.has(paths[0]) ? undefined : 'nicht in der Datei enthalten'));
      return null;
    },
  };
  const named = [...opened.relationships('').values()].find(({ type }) => type.endsWith('/officeDocument'));
  // A file of another kind names a main part too, but in the folder of that kind.
  const folder = /^(word|xl|ppt)\//.exec(named?.target ?? '')?.[0];
  const isSameKind = !folder || usualMain.startsWith(folder);
  if (named && isSameKind && opened.part(named.target)) opened.main = named.target;
  if (!opened.part(opened.main)) {
    if (isEncryptedOdf(opened)) throw new ConversionError('Die Datei ist mit einem Kennwort geschützt.');
    throw new ConversionError(entries.has(opened.main) ? 'Die Datei ist beschädigt.' : message);
  }
  return opened;
}

/** OpenDocument keeps its manifest in the clear. */
function isEncryptedOdf(opened: OfficePackage): boolean {
  const manifest = opened.part('META-INF/manifest.xml');
  return !!manifest?.getElementsByTagNameNS('*', 'encryption-data').length;
}
