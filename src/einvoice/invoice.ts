/**
 * An e-invoice as one record, whichever XML syntax it came in. Amounts are in currency units, rates in percent, dates
 * as yyyy-mm-dd. Fields marked "only when read" are absent in records that the program makes itself.
 */

export interface InvoicePeriod {
  start?: string;
  end?: string;
}

export interface SchemedId {
  value: string;
  /** From which list of identifiers it comes. */
  scheme?: string;
}

export interface InvoiceParty {
  ids: SchemedId[];
  /** Number in a trade or company register. */
  legalId?: string;
  electronicAddress?: SchemedId;
  /** Only when read. */
  hasAddress?: boolean;
  /** Empty when missing. */
  name: string;
  /** Only when read: `name` is at most the one that the company trades under. */
  lacksLegalName?: true;
  street?: string;
  postcode?: string;
  city?: string;
  country?: string;
  vatId?: string;
  /** Only when read: it is registered for VAT, but the number is left out. */
  lacksVatId?: true;
  taxNumber?: string;
  contactName?: string;
  phone?: string;
  email?: string;
  /** Only when read: register, seat and managing directors, as the company writes them. */
  legalNotes?: string;
}

export interface InvoiceAllowance {
  /** A surcharge instead of a discount. */
  charge: boolean;
  amount?: number;
  base?: number;
  percent?: number;
  category?: string;
  rate?: number;
  reason?: string;
  reasonCode?: string;
}

/** A value that people only read, with its German name. */
export interface InvoiceTerm {
  label: string;
  value: string;
  /** A text, when left out. */
  kind?: 'date' | 'country' | 'number';
}

export interface InvoiceLine {
  /** Empty when missing, like the name. */
  id: string;
  name: string;
  /** Keeps its line breaks. */
  description?: string;
  /** Only when read: what the seller noted on this line alone, with its line breaks. */
  note?: string;
  /** 0 when missing. */
  quantity: number;
  unit?: string;
  /** Net price of one unit. */
  unitPrice: number;
  /** 0 when missing. */
  net: number;
  vatRate?: number;
  category?: string;
  allowances: InvoiceAllowance[];
  period?: InvoicePeriod;
  grossPrice?: number;
  priceDiscount?: number;
  /** As stated, for as many units as the invoice says. */
  netPrice?: number;
  /** Only when read, like the two after it: whether the file states the value. */
  hasNetPrice?: boolean;
  hasQuantity?: boolean;
  hasNet?: boolean;
  /** The article's number in a common list, such as a GTIN. */
  standardId?: SchemedId;
  /** Only when read: the number that the seller gives the article. */
  articleNumber?: string;
  /** Only when read, like the article's colour or serial number. */
  properties?: { name: string; value: string }[];
  /** Only when read: what else is stated about the line. */
  more?: InvoiceTerm[];
  /** Heads a group of lines, belongs to another line or only informs: its amount is in none of the sums. */
  uncounted?: boolean;
  /** Only when read: its amount is made up of the uncounted lines after it. */
  hasParts?: true;
}

export interface InvoiceTax {
  /** Empty when missing. */
  category: string;
  /** 0 when missing. */
  rate: number;
  /** Only when read. */
  hasRate?: boolean;
  basis: number;
  amount: number;
  exemptionReason?: string;
  exemptionCode?: string;
}

interface InvoiceTotals {
  lines?: number;
  allowances?: number;
  charges?: number;
  /** Without VAT. */
  taxBasis?: number;
  tax?: number;
  /** With VAT. */
  gross?: number;
  prepaid?: number;
  rounding?: number;
  /** What the buyer owes others and pays along with this invoice. */
  thirdParty?: number;
  due?: number;
}

export interface InvoicePaymentMeans {
  code?: string;
  account?: string;
  /** Only when read, like the one after it. */
  accountName?: string;
  bic?: string;
  cardPan?: string;
  mandate?: string;
  debitedAccount?: string;
}

/** What the extended profile states in figures instead of words. */
export interface InvoiceDiscount {
  percent?: number;
  /** The part of the invoice that it is granted on, where that isn't the whole. */
  basis?: number;
  amount?: number;
  days?: number;
  /** The last day for it, where that is stated instead of the days. */
  until?: string;
}

interface InvoicePayment {
  /** From the first of the means, like account, card and mandate. */
  meansCode?: string;
  iban?: string;
  accountName?: string;
  bic?: string;
  /** Who is to get the money, where that isn't the seller. */
  payee?: string;
  /** Keeps its line breaks. */
  terms?: string;
  cardPan?: string;
  mandate?: string;
  creditorId?: string;
  debitedAccount?: string;
  reference?: string;
  /** Only when read, like the one after it: those that the terms don't put into words. */
  discounts?: InvoiceDiscount[];
  /** When there is more than one day to pay on. */
  instalments?: { date?: string; amount?: number }[];
  /** Only when read: what was paid before, with the VAT in it, as a final invoice lists it. */
  advances?: { date?: string; amount?: number; tax?: number; invoiceNumber?: string }[];
  /** Only when read: what is kept back or settled otherwise, in none of the sums. */
  adjustments?: { reason?: string; amount?: number }[];
  means: InvoicePaymentMeans[];
}

/** A rule that isn't met: an error, unless it says that it is only a hint. */
export interface InvoiceFault {
  id: string;
  text: string;
  level?: 'warning';
}

/** A document that explains the invoice. Only when read. */
export interface InvoiceAttachment {
  id?: string;
  description?: string;
  /** Of a file inside the invoice, like its contents. */
  filename?: string;
  base64?: string;
  /** Where the document lies instead. */
  link?: string;
}

export interface Invoice {
  syntax: 'CII' | 'UBL';
  /** Identifier of the specification that the invoice follows. */
  profile?: string;
  number: string;
  typeCode: string;
  /** Only when read: `typeCode` is taken from the kind of document. */
  lacksTypeCode?: true;
  /** Only when read: the document is a UBL credit note, which has types of its own. */
  isCreditNote?: true;
  issueDate?: string;
  dueDate?: string;
  deliveryDate?: string;
  currency: string;
  /** The currency in which VAT is accounted for, when it is stated. */
  taxCurrency?: string;
  taxInTaxCurrency?: number;
  taxPointDate?: string;
  taxDateCode?: string;
  period?: InvoicePeriod;
  /** Numbers of the invoices that this one refers to. */
  preceding: string[];
  allowances: InvoiceAllowance[];
  taxRepresentative?: { name: string; vatId?: string; country?: string };
  deliverTo?: { name?: string; street?: string; city?: string; postcode?: string; country?: string };
  attachments: InvoiceAttachment[];
  /** Only when read: what is wrong in the XML itself and can't be seen in this record. */
  faults?: InvoiceFault[];
  /** Only when read: which totals the file states. */
  present?: { lines: boolean; taxBasis: boolean; gross: boolean; due: boolean };
  /** The Leitweg-ID in invoices to public authorities. */
  buyerReference?: string;
  orderReference?: string;
  /** Only when read. */
  contractReference?: string;
  seller: InvoiceParty;
  buyer: InvoiceParty;
  lines: InvoiceLine[];
  taxes: InvoiceTax[];
  totals: InvoiceTotals;
  payment: InvoicePayment;
  notes: string[];
  /** Only when read: what else is stated about the invoice. */
  more?: InvoiceTerm[];
}

/** The file is no readable e-invoice; the message tells the person why. */
export class InvoiceError extends Error {
  override name = 'InvoiceError';
}

export class OutdatedInvoiceError extends InvoiceError {}
