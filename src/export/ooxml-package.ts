/** What Word, Excel and PowerPoint files have in common: content types, relationships, properties and the ZIP. */

import { escapeXml, XML_DECLARATION } from '../formats/xml.ts';
import { writeLargeZip } from '../formats/zip.ts';

export const RELATIONS_NS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
export const DRAWING_NS = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const PACKAGE_NS = 'http://schemas.openxmlformats.org/package/2006';
const TYPES = 'application/vnd.openxmlformats-';
const CORE_PATH = 'docProps/core.xml';

export interface PackagePart {
  path: string;
  /** XML without its declaration, in pieces if it is long, or a PNG picture. */
  content: string | readonly string[] | Uint8Array;
  /** Such as "wordprocessingml.styles"; relationships and pictures go by their ending. */
  type?: string;
}

/** `type` is the last word of its address, such as "image". */
export type Relationship = [id: string, type: string, target: string];

/** English Metric Units, in which drawings are measured. */
export const emu = (points: number): number => Math.round(points * 12700);

function relationshipsXml(relationships: readonly Relationship[]): string {
  const entries = relationships.map(([id, type, target]) => {
    const base = type === 'core-properties' ? `${PACKAGE_NS}/relationships/metadata` : RELATIONS_NS;
    return `<Relationship Id="${id}" Type="${base}/${type}" Target="${target}"/>`;
  });
  return `<Relationships xmlns="${PACKAGE_NS}/relationships">${entries.join('')}</Relationships>`;
}

/** What the part at `owner` refers to; the package itself has the empty path. */
export function relationshipsPart(owner: string, relationships: readonly Relationship[]): PackagePart {
  return { path: owner.replace(/[^/]*$/, '_rels/$&.rels'), content: relationshipsXml(relationships) };
}

export function corePart(title: string, created = new Date(), lang?: string): PackagePart {
  const language = lang ? `<dc:language>${escapeXml(lang)}</dc:language>` : '';
  const moment = created.toISOString().replace(/\.\d+/, '');
  const content = `<cp:coreProperties xmlns:cp="${PACKAGE_NS}/metadata/core-properties" \
xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" \
xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><dc:title>${escapeXml(title)}</dc:title>${language}\
<dcterms:created xsi:type="dcterms:W3CDTF">${moment}</dcterms:created></cp:coreProperties>`;
  return { path: CORE_PATH, content };
}

function contentTypesPart(parts: readonly PackagePart[]): PackagePart {
  const override = (path: string, type: string) => `<Override PartName="/${path}" ContentType="${TYPES}${type}+xml"/>`;
  const hasPictures = parts.some(({ path }) => path.endsWith('.png'));
  const content = `<Types xmlns="${PACKAGE_NS}/content-types">\
<Default Extension="rels" ContentType="${TYPES}package.relationships+xml"/>\
<Default Extension="xml" ContentType="application/xml"/>\
${hasPictures ? '<Default Extension="png" ContentType="image/png"/>' : ''}\
${parts.map(({ path, type }) => (type ? override(path, `officedocument.${type}`) : '')).join('')}\
${override(CORE_PATH, 'package.core-properties')}</Types>`;
  return { path: '[Content_Types].xml', content };
}

function packageEntries(mainPath: string, parts: readonly PackagePart[]) {
  const root = relationshipsPart('', [
    ['rId1', 'officeDocument', mainPath],
    ['rId2', 'core-properties', CORE_PATH],
  ]);
  return [contentTypesPart(parts), root, ...parts].map(({ path, content }) => ({
    name: path,
    bytes: content instanceof Uint8Array ? content : [XML_DECLARATION, ...[content].flat()],
  }));
}

/** `parts` hold the main part and a `corePart`, and are written in their order. */
export function writeOoxmlPackage(mainPath: string, parts: readonly PackagePart[]): Promise<Uint8Array> {
  return writeLargeZip(packageEntries(mainPath, parts));
}
