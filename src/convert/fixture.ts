/** Small office files for tests, written part by part. */

import { strToU8, zipSync } from 'fflate';

export const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
export const RELATED = 'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"';
const DRAWING = 'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"';
/**
 * Binds the default namespace, so workbook, style and sheet markup stands without a prefix. The
 * other constants each bind a prefix that the pasted markup has to use.
 */
const SHEET = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
const SLIDE = 'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"';

/** The smallest PNG: one dark pixel. */
export const PIXEL = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='),
  (letter) => letter.charCodeAt(0),
);

/**
 * Keys become the paths in the archive as they stand. Strings are encoded as UTF-8, while byte
 * arrays such as `PIXEL` go in unchanged.
 */
export function zip(parts: Record<string, string | Uint8Array>): Uint8Array {
  return zipSync(
    Object.fromEntries(
      Object.entries(parts).map(([path, part]) => [path, typeof part === 'string' ? strToU8(part) : part]),
    ),
  );
}

/** Each entry is an id and what it refers to; addresses with a scheme are external. */
export function relationships(targets: Record<string, string>): string {
  // Ids and targets are pasted in without escaping, so an "&" in an address must already be
  // written as an entity.
  const list = Object.entries(targets).map(([id, target]) => {
    const mode = /^[a-z]+:/.test(target) ? ' TargetMode="External"' : '';
    return `<Relationship Id="${id}" Target="${target}"${mode}/>`;
  });
  return `<Relationships>${list.join('')}</Relationships>`;
}

interface DocxParts {
  body: string;
  styles?: string;
  numbering?: string;
  targets?: Record<string, string>;
  others?: Record<string, string | Uint8Array>;
}

export function docx({ body, styles = '', numbering = '', targets = {}, others = {} }: DocxParts): Uint8Array {
  // `others` is spread last, so an entry for "word/styles.xml" replaces the generated part instead
  // of standing beside it. The other builders below keep the same order.
  return zip({
    'word/document.xml': `<w:document ${WORD} ${RELATED} ${DRAWING}><w:body>${body}</w:body></w:document>`,
    'word/styles.xml': `<w:styles ${WORD}>${styles}</w:styles>`,
    'word/numbering.xml': `<w:numbering ${WORD}>${numbering}</w:numbering>`,
    'word/_rels/document.xml.rels': relationships(targets),
    ...others,
  });
}

/**
 * Both arguments are raw XML: `look` holds elements for the run properties, and `text` must
 * already be escaped.
 */
export const wordText = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
export const wordParagraph = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;

interface XlsxSheetParts {
  name: string;
  state?: string;
  /** What stands before the rows. */
  columns?: string;
  /**
   * Markup of the whole rows, which lands inside `sheetData`.
   */
  rows: string;
}

/** `formats` are the number formats of the cell styles 0, 1, 2 and so on. */
export function xlsx(
  sheets: readonly XlsxSheetParts[],
  formats: readonly string[] = [],
  workbook = '',
  others: Record<string, string | Uint8Array> = {},
): Uint8Array {
  // The index ties three places together: sheet 0 has the id "r0" here, its relationship leads
  // from "r0" to "worksheets/s0.xml", and the part is stored under that path. Change one only with
  // the others.
  const entries = sheets.map(
    ({ name, state = 'visible' }, index) => `<sheet name="${name}" state="${state}" r:id="r${index}"/>`,
  );
  // Must count like the cell styles in the next statement: the second format gets the id 201, and
  // the second `xf` refers to 201, so a cell with `s="1"` shows it.
  const codes = formats.map((code, index) => `<numFmt numFmtId="${200 + index}" formatCode="${code}"/>`);
  const styles = formats.map((_, index) => `<xf numFmtId="${200 + index}"/>`);
  return zip({
    'xl/workbook.xml': `<workbook ${SHEET} ${RELATED}>${workbook}<sheets>${entries.join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships(
      Object.fromEntries(sheets.map((_, index) => [`r${index}`, `worksheets/s${index}.xml`])),
    ),
    'xl/styles.xml': `<styleSheet ${SHEET}>${codes.join('')}<cellXfs>${styles.join('')}</cellXfs></styleSheet>`,
    ...Object.fromEntries(
      sheets.map(({ columns = '', rows }, index) => [
        `xl/worksheets/s${index}.xml`,
        `<worksheet ${SHEET} ${RELATED}>${columns}<sheetData>${rows}</sheetData></worksheet>`,
      ]),
    ),
    ...others,
  });
}

/** `slides` are the shapes of each slide; `layout` and `master` those of the parts they build on. */
export function pptx(
  slides: readonly { shapes: string; hidden?: boolean }[],
  layout = '',
  master = '',
  targets: Record<string, string> = {},
  others: Record<string, string | Uint8Array> = {},
): Uint8Array {
  // `rest` goes straight behind the last namespace, so it has to begin with a blank, as `
  // show="0"` does for a hidden slide.
  const part = (root: string, shapes: string, rest = '') =>
    `<p:${root} ${SLIDE} ${DRAWING} ${RELATED}${rest}><p:cSld><p:spTree>${shapes}</p:spTree></p:cSld></p:${root}>`;
  // The order of these entries is the order of the slides in the deck.
  const ids = slides.map((_, index) => `<p:sldId r:id="r${index}"/>`).join('');
  // Each slide leads to the one shared layout through "l", and the layout to the master through
  // "m". Targets are relative to the folder of the part that names them, hence the "../". An entry
  // in `targets` called "l" or "web" replaces the default for all slides.
  return zip({
    'ppt/presentation.xml': `<p:presentation ${SLIDE} ${RELATED}><p:sldIdLst>${ids}</p:sldIdLst></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relationships(
      Object.fromEntries(slides.map((_, index) => [`r${index}`, `slides/s${index}.xml`])),
    ),
    'ppt/slideLayouts/l.xml': part('sldLayout', layout),
    'ppt/slideLayouts/_rels/l.xml.rels': relationships({ m: '../slideMasters/m.xml' }),
    'ppt/slideMasters/m.xml': part('sldMaster', master),
    ...Object.fromEntries(
      slides.flatMap(({ shapes, hidden }, index) => [
        [`ppt/slides/s${index}.xml`, part('sld', shapes, hidden ? ' show="0"' : '')],
        [
          `ppt/slides/_rels/s${index}.xml.rels`,
          relationships({ l: '../slideLayouts/l.xml', web: 'https://example.org/', ...targets }),
        ],
      ]),
    ),
    ...others,
  });
}

/**
 * `content` stands directly below the root, so it brings its own `office:body` and any automatic
 * styles. Other parts, such as "styles.xml", exist only when `others` holds them.
 */
export function odf(content: string, others: Record<string, string | Uint8Array> = {}): Uint8Array {
  const names = ['office', 'text', 'table', 'style'].map(
    (name) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`,
  );
  // Written out because most don't fit the pattern above: "draw", "fo" and "svg" differ from the
  // last word of their names, and "xlink" belongs to another family of names.
  const more = [
    'xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"',
    'xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"',
    'xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"',
    'xmlns:presentation="urn:oasis:names:tc:opendocument:xmlns:presentation:1.0"',
    'xmlns:xlink="http://www.w3.org/1999/xlink"',
  ];
  return zip({
    'content.xml': `<office:document-content ${[...names, ...more].join(' ')}>${content}</office:document-content>`,
    ...others,
  });
}
