/** Which of the official XML schemas an invoice has to follow. */

interface SchemaSetChoice {
  /** Name of the set in the schema index. */
  key: string;
  /** What people call it. */
  label: string;
  /** The schema to begin with, where the set has several. */
  main?: string;
}

type Row = [marks: RegExp, key: string, label: string];

/** By the guideline that the invoice names; the first that fits. */
const CII_SETS: Row[] = [
  [/xrechnung|^$/i, 'cii-d16b', 'UN/CEFACT CII D16B'],
  [/factur-x\.eu:1p0:minimum/i, 'facturx-minimum', 'Factur-X / ZUGFeRD MINIMUM'],
  [/factur-x\.eu:1p0:basicwl/i, 'facturx-basicwl', 'Factur-X / ZUGFeRD BASIC WL'],
  [/factur-x\.eu:1p0:basic/i, 'facturx-basic', 'Factur-X / ZUGFeRD BASIC'],
  [/extended/i, 'facturx-extended', 'Factur-X / ZUGFeRD EXTENDED'],
  [/urn:cen\.eu:en16931:2017/, 'facturx-en16931', 'Factur-X / ZUGFeRD EN 16931'],
  [/(?:)/, 'cii-d16b', 'UN/CEFACT CII D16B'],
];

const GUIDELINE = /GuidelineSpecifiedDocumentContextParameter>\s*<(?:[\w.-]+:)?ID>([^<]*)</;

/** What stands before the first element, with its end. */
const SKIPPED = [
  ['<!--', '-->'],
  ['<?', '?>'],
  ['<!', '>'],
] as const;

/** The local name of the first element; step by step, since a search over the whole text can take very long in a hostile one. */
function rootName(text: string): string | undefined {
  for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at)) {
    const skipped = SKIPPED.find(([start]) => text.startsWith(start, at));
    if (!skipped) return /^<(?:[\w.-]+:)?([\w.-]+)[\s/>]/.exec(text.slice(at, at + 200))?.[1];
    at = text.indexOf(skipped[1], at + skipped[0].length);
    if (at < 0) return undefined;
  }
  return undefined;
}

/** Nothing for XML that isn't an e-invoice. */
export function detectSchemaSet(text: string): SchemaSetChoice | undefined {
  switch (rootName(text)) {
    case 'Invoice':
      return { key: 'ubl-2.1', label: 'UBL 2.1 (Rechnung)', main: 'maindoc/UBL-Invoice-2.1.xsd' };
    case 'CreditNote':
      return { key: 'ubl-2.1', label: 'UBL 2.1 (Gutschrift)', main: 'maindoc/UBL-CreditNote-2.1.xsd' };
    case 'CrossIndustryDocument':
      return { key: 'zugferd-1', label: 'ZUGFeRD 1.0' };
    case 'CrossIndustryInvoice': {
      const guideline = GUIDELINE.exec(text)?.[1].trim() ?? '';
      const [, key, label] = CII_SETS.find(([marks]) => marks.test(guideline))!;
      return { key, label };
    }
    default:
      return undefined;
  }
}
