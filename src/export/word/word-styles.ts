/** The styles part that both kinds of Word file begin with. */

import { escapeXml } from '../../formats/xml.ts';
import type { PackagePart } from '../ooxml-package.ts';
import { fontsXml } from './paragraph-xml.ts';

/**
 * Document, settings, font table and styles all bind the prefix `w` to this one string.
 */
export const WORD_NS = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
export const DOCUMENT_PATH = 'word/document.xml';
export const DOCX_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/**
 * `paragraphDefaults` and `moreStyles` go in as they are, so they must be well-formed XML with the
 * prefix `w`; only `lang` is escaped.
 */
export function wordStylesPart(lang: string, paragraphDefaults: string, moreStyles = ''): PackagePart {
  // `w:sz` counts half points: 22 is 11 points for text that sets no size itself.
  const content = `<w:styles xmlns:w="${WORD_NS}"><w:docDefaults>\
<w:rPrDefault><w:rPr>${fontsXml('Arial')}<w:sz w:val="22"/><w:lang w:val="${escapeXml(lang)}"/></w:rPr></w:rPrDefault>\
<w:pPrDefault><w:pPr>${paragraphDefaults}</w:pPr></w:pPrDefault></w:docDefaults>\
<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>\
${moreStyles}</w:styles>`;
  return { path: 'word/styles.xml', type: 'wordprocessingml.styles', content };
}
