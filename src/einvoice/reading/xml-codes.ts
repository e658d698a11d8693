/** Codes that an invoice record doesn't carry: units, identifier schemes, reasons, kinds of attachments. */

import { listWithMore } from '../../formats/list-text.ts';
import type { Invoice, InvoiceFault } from '../invoice.ts';
import { COUNTRY_CODES, isUnitCode } from '../rules/code-lists.ts';
import { readText } from './xml-readers.ts';

/**
 * One check: the texts found at the places of the invoice's syntax are given to isCode, and those
 * it turns down end up in a single fault with this id and text.
 */
interface CodeRule {
  id: string;
  /**
   * The start of the message; a colon and the odd codes are put behind it.
   */
  text: string;
  /** Where the codes stand; behind "@" the name of an attribute. */
  places: Record<Invoice['syntax'], string[]>;
  /**
   * Gets the text without blanks at its ends. It is also called with an empty string if the
   * element or attribute is there but empty.
   */
  isCode: (code: string) => boolean;
}

/** Long lists are told by the form of their codes: "HRB" is no scheme, and "95" no reason for a charge. */
const looksLike = (form: RegExp) => (code: string) => form.test(code);
/**
 * For short lists, written as one string with blanks between the codes. The whole code must match,
 * so "3" fits but "43" doesn't.
 */
const isOneOf = (codes: string) => (code: string) => codes.split(' ').includes(code);

/** The German specification has some of its own. */
const IDENTIFIER_SCHEME = /^(0[012]\d\d|XR\d\d)$/;
/**
 * Two forms are accepted: the listed endings after EU, and a free ending after another country's
 * two letters. The lookahead keeps EU out of the second form, which would otherwise let any ending
 * through. VATEX-EU-132-1A and VATEX-FR-FRANCHISE pass, VATEX-EU-XY doesn't. Upper and lower case
 * are equal here.
 */
const EXEMPTION_REASON =
  /^VATEX-(EU-(79-C|132(-1[A-Q])?|143(-1(FA|[A-L]))?|144|146-1E|148(-[A-G])?|151(-1(AA|[A-E]))?|153|159|309|AE|D|F|G|IC?|J|O)|(?!EU)[A-Z]{2}-[\dA-Z-]+)$/i;
/**
 * Compared as whole strings, so a type with a parameter behind it isn't found.
 */
const MIME_TYPES = [
  'application/pdf',
  'image/png',
  'image/jpeg',
  'text/csv',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'application/vnd.oasis.opendocument.spreadsheet',
];

/**
 * The faults come in the order of this table. A place may name an element and its parent but no
 * further ancestor, since textsByPlace makes no longer keys; a longer path would silently find
 * nothing.
 */
const CODE_RULES: CodeRule[] = [
  {
    id: 'BR-CL-05',
    text: 'Keine Abrechnungswährung',
    places: { UBL: ['TaxCurrencyCode'], CII: ['TaxCurrencyCode'] },
    // Any text will do, so what this rule finds is an element that is there but empty.
    isCode: (code) => code !== '',
  },
  {
    id: 'BR-CL-06',
    text: 'Kein Code für den Steuerzeitpunkt',
    places: { UBL: ['InvoicePeriod/DescriptionCode'], CII: ['ApplicableTradeTax/DueDateTypeCode'] },
    isCode: isOneOf('3 35 432 5 29 72'),
  },
  {
    id: 'BR-CL-07',
    text: 'Schema eines Gegenstands nicht nach UNTDID 1153',
    places: {
      UBL: ['AdditionalDocumentReference/ID/@schemeID', 'DocumentReference/ID/@schemeID'],
      CII: ['AdditionalReferencedDocument/ReferenceTypeCode'],
    },
    isCode: looksLike(/^[A-Z]{2,3}$/),
  },
  {
    id: 'BR-CL-08',
    text: 'Kein Code für die Art einer Bemerkung',
    places: { UBL: [], CII: ['ExchangedDocument/IncludedNote/SubjectCode'] },
    isCode: looksLike(/^[A-Z]{3}$/),
  },
  {
    id: 'BR-CL-10',
    text: 'Schema einer Kennung nicht aus der ISO-Liste',
    places: {
      UBL: ['PartyIdentification/ID/@schemeID'],
      CII: ['SellerTradeParty/GlobalID/@schemeID', 'BuyerTradeParty/GlobalID/@schemeID'],
    },
    // In UBL the creditor number stands among the party's identifiers with SEPA as its scheme,
    // which the pattern doesn't cover. By the pattern, 0204 passes and 0300 doesn't.
    isCode: (code) => code === 'SEPA' || IDENTIFIER_SCHEME.test(code),
  },
  {
    id: 'BR-CL-11',
    text: 'Schema einer Registernummer nicht aus der ISO-Liste',
    places: { UBL: ['PartyLegalEntity/CompanyID/@schemeID'], CII: ['SpecifiedLegalOrganization/ID/@schemeID'] },
    isCode: looksLike(IDENTIFIER_SCHEME),
  },
  {
    id: 'BR-CL-13',
    text: 'Liste einer Artikelklasse nicht nach UNTDID 7143',
    places: { UBL: ['ItemClassificationCode/@listID'], CII: ['DesignatedProductClassification/ClassCode/@listID'] },
    isCode: looksLike(/^[A-Z]{2,3}$/),
  },
  {
    id: 'BR-CL-15',
    text: 'Unbekanntes Herkunftsland',
    places: { UBL: ['OriginCountry/IdentificationCode'], CII: ['OriginTradeCountry/ID'] },
    // Called through a function of its own because has needs its set as "this".
    isCode: (code) => COUNTRY_CODES.has(code),
  },
  {
    id: 'BR-CL-21',
    text: 'Schema einer Artikelnummer nicht aus der ISO-Liste',
    places: { UBL: ['StandardItemIdentification/ID/@schemeID'], CII: ['SpecifiedTradeProduct/GlobalID/@schemeID'] },
    isCode: looksLike(IDENTIFIER_SCHEME),
  },
  {
    id: 'BR-CL-22',
    text: 'Kein Code für einen Befreiungsgrund',
    places: { UBL: ['TaxExemptionReasonCode'], CII: ['ExemptionReasonCode'] },
    isCode: looksLike(EXEMPTION_REASON),
  },
  {
    id: 'BR-CL-23',
    text: 'Keine Mengeneinheit nach UN/ECE',
    places: {
      UBL: ['InvoicedQuantity/@unitCode', 'CreditedQuantity/@unitCode'],
      CII: ['BilledQuantity/@unitCode'],
    },
    isCode: isUnitCode,
  },
  {
    id: 'BR-CL-26',
    text: 'Schema einer Lieferstelle nicht aus der ISO-Liste',
    places: { UBL: ['DeliveryLocation/ID/@schemeID'], CII: ['ShipToTradeParty/GlobalID/@schemeID'] },
    isCode: looksLike(IDENTIFIER_SCHEME),
  },
  {
    id: 'BR-CL-24',
    text: 'Art eines beigefügten Dokuments nicht erlaubt',
    places: { UBL: ['EmbeddedDocumentBinaryObject/@mimeCode'], CII: ['AttachmentBinaryObject/@mimeCode'] },
    // A type refused here may still pass in findOddCodes, which makes an exception for XML under
    // one profile.
    isCode: (type) => MIME_TYPES.includes(type),
  },
];

/** The codes for discounts are numbers, those for charges begin with a letter; words such as "FRACHT" are none. */
const CHARGE_REASON = /^[A-Z][A-Z\d]{1,2}$/;

/** All texts by place, so that the file is walked once. */
function textsByPlace(root: Element): Map<string, string[]> {
  // A place can occur many times, so each key has a list, in the order of the document and with
  // repetitions.
  const texts = new Map<string, string[]>();
  // Undefined means there is nothing to check and adds no entry. An empty string is kept, so that
  // an empty code can be reported.
  const add = (place: string, text: string | undefined) => {
    if (text === undefined) return;
    const known = texts.get(place);
    if (known) known.push(text.trim());
    else texts.set(place, [text.trim()]);
  };
  // The walk covers what is below the root, not the root and its attributes.
  for (const element of root.getElementsByTagName('*')) {
    const places = [element.localName, `${element.parentElement?.localName}/${element.localName}`];
    // An empty code is none.
    const text = element.childElementCount > 0 ? undefined : (readText(element) ?? '');
    for (const place of places) {
      add(place, text);
      for (const { name, value } of element.attributes) add(`${place}/@${name}`, value);
    }
  }
  return texts;
}

/**
 * Gives at most one fault for each rule. The empty default for profile spares the test for the
 * extension a missing value.
 */
export function findOddCodes(root: Element, { syntax, profile = '', allowances, lines }: Invoice): InvoiceFault[] {
  const texts = textsByPlace(root);
  // The German extension takes XML files, too.
  const isAllowed = (id: string, code: string) =>
    id === 'BR-CL-24' && /xrechnung:extension/i.test(profile) && code === 'application/xml';
  // Charges come from the record and not from the texts by place, because a reason code alone
  // doesn't tell whether it belongs to a charge or a discount.
  const charges = [...allowances, ...lines.flatMap((line) => line.allowances)].filter(({ charge }) => charge);
  // Rules without odd codes stay in this list with an empty one and drop out at the end.
  const found: [id: string, text: string, codes: string[]][] = CODE_RULES.map(({ id, text, places, isCode }) => {
    const codes = places[syntax].flatMap((place) => texts.get(place) ?? []);
    return [id, text, codes.filter((code) => !isCode(code) && !isAllowed(id, code))];
  });
  // A charge without a reason code is passed over. "FC" fits the pattern, while "95" and "FRACHT"
  // are reported.
  const reasons = charges.flatMap(({ reasonCode }) => reasonCode || []).filter((code) => !CHARGE_REASON.test(code));
  found.push(['BR-CL-20', 'Kein Grund für einen Zuschlag nach UNTDID 7161', reasons]);
  // A code that occurs on many lines is named once, and an empty one is shown as "leer" so that
  // the message has something to show.
  return found.flatMap(([id, text, codes]) =>
    codes.length > 0 ? { id, text: `${text}: ${listWithMore([...new Set(codes)].map((code) => code || 'leer'))}` } : [],
  );
}
