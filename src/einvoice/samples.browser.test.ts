/*
 * Runs a folder of published invoices through the reader, the schema check and the rules, and
 * compares the outcome with a table of expected verdicts. Each file is fetched as Base64 through a
 * Vitest command, turned back into bytes and judged either as a PDF with an embedded invoice or as
 * plain XML. The outcome is a list of rule results or a text that says why there is none, and both
 * are boiled down to one string per file. Four loops draw names from one shared list and fill one
 * shared object. Without a folder in the settings the test is skipped.
 */
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { openRenderDocument } from '../pdf/render-document.ts';
import { findEmbeddedInvoice } from './embedded-invoice.ts';
import { decodeInvoiceXml, parseInvoice } from './reading/parse-invoice.ts';
import { checkInvoiceRules } from './rules/check-rules.ts';
import type { InvoiceRuleResult } from './rules/rule-values.ts';
import { checkInvoiceSchema } from './schema/schema-check.ts';

/** Invoices that were published as examples; the setting says where they lie. */
const FOLDER = import.meta.env.PARVELA_INVOICES as string | undefined;

/** The rules that aren't met, a question mark for mere hints; or why nothing was read. */
const VERDICTS: Record<string, string> = {
  '01.01a-INVOICE_ubl.xml': '',
  '01.02_comprehensive_test_uncefact.xml': '',
  '01.03_comprehensive_test_ubl.xml': '',
  '01.04a-INVOICE_uncefact.xml': '',
  '01.05a-INVOICE_ubl.xml': '',
  '01.06_minimal_test_ubl.xml': 'BR-CO-17?',
  '01.06a-INVOICE_ubl.xml': '',
  '01.07a-INVOICE_ubl.xml': '',
  '01.11a-INVOICE_ubl.xml': '',
  '01.11a-INVOICE_uncefact.xml': '',
  '01.13a-INVOICE_ubl.xml': '',
  '01.15a-INVOICE_ubl.xml': '',
  '01.17a-INVOICE_ubl.xml': '',
  '01.20a-INVOICE_ubl.xml': '',
  '02.04a-INVOICE_ubl.xml': '',
  '02.04a-INVOICE_uncefact.xml': '',
  '03.04a-INVOICE_ubl.xml': '',
  '03.06a-INVOICE_ubl.xml': '',
  '04.02a-INVOICE_ubl.xml': '',
  '04.03a-INVOICE_ubl.xml': '',
  '04.05a-INVOICE_uncefact.xml': '',
  '05.01a-INVOICE_ubl.xml': '',
  'EN16931_AbweichenderZahlungsempf.ubl.xml': 'IBAN',
  'EN16931_Einfach_DueDate.ubl.xml': '',
  'EN16931_Einfach_negativePaymentDue.cii.xml': '',
  'EN16931_Gutschrift.cii.xml': '',
  'EN16931_Miete.ubl.xml': '',
  'EN16931_Sachversicherung_berechneter_Steuersatz.ubl.xml': 'Positionen?',
  'Facture_FR_MINIMUM.pdf': '',
  'MustangGnuaccountingBeispielRE-20140703_502.pdf': 'outdated',
  'MustangGnuaccountingBeispielRE-20171118_506.pdf': 'XSD',
  'ZUGFeRD_1p0_BASIC_Einfach.pdf': 'outdated',
  'ZUGFeRD_1p0_COMFORT_Rabatte.pdf': 'outdated',
  'ZUGFeRD_1p0_COMFORT_Rechnungskorrektur.pdf': 'outdated',
  'con-ritenuta-acconto-e-cassa-previdenziale.xml': 'Die Datei ist kein gültiges XML.',
  'factur-x-invalid-xml-encoding-attribute.pdf': '',
  'not_validating_full_invoice_based_onTest_EeISI_300_CENfullmodel.cii.xml': 'IBAN',
  'testout-ZF2PushCreditNote.xml': '',
  'ubl-tc434-creditnote1.xml': '',
  'zugferd_2p0_EN16931_Kraftfahrversicherung_Bruttopreise.pdf': 'Positionen?',
};

/**
 * A PDF goes through findEmbeddedInvoice, which brings the rule results along; for XML, schema and
 * rules are checked here. A text in place of a list becomes the verdict as it stands, such as
 * "outdated".
 */
async function rulesOf(name: string, bytes: Uint8Array): Promise<InvoiceRuleResult[] | string> {
  if (name.endsWith('.pdf')) {
    const found = await findEmbeddedInvoice(await openRenderDocument(bytes));
    // The type of null is "object" too, so null takes this branch and ends as "none".
    return typeof found === 'object' ? (found?.rules ?? 'none') : found;
  }
  // Stands outside the try: a failure to decode stops the test and doesn't become a verdict.
  const text = decodeInvoiceXml(bytes);
  try {
    const rules = checkInvoiceRules(parseInvoice(text));
    // The schema result goes first, so "XSD" leads the verdict whenever it fails. The exclamation
    // mark relies on a schema being found for each invoice that could be parsed.
    return [(await checkInvoiceSchema(text))!, ...rules];
  } catch (error) {
    // What the parser complains about is the expected verdict of some files.
    return (error as Error).message;
  }
}

async function verdictOf(name: string): Promise<string> {
  // atob gives one character per byte, with codes from 0 to 255, so the character codes below are
  // the bytes themselves.
  const file = atob(await commands.readFile(`${FOLDER}/${name}`, 'base64'));
  const rules = await rulesOf(
    name,
    Uint8Array.from(file, (character) => character.charCodeAt(0)),
  );
  if (typeof rules === 'string') return rules;
  const failed = rules.filter(({ ok }) => !ok);
  // An invoice that meets everything gets an empty text; several IDs are separated by blanks.
  return failed.map(({ id, level }) => (level === 'warning' ? `${id}?` : id)).join(' ');
}

test('published examples get their verdicts', { timeout: 240_000 }, async ({ skip }) => {
  skip(!FOLDER, 'PARVELA_INVOICES names no folder');
  const waiting = Object.keys(VERDICTS);
  const verdicts: Record<string, string> = {};
  // A few at once: most of the time goes into starting the validator.
  const next = async () => {
    // Taking a name off the list happens without a pause, so no two loops get the same one. Each
    // loop ends when the list is empty.
    for (let name = waiting.pop(); name; name = waiting.pop()) verdicts[name] = await verdictOf(name);
  };
  await Promise.all([next(), next(), next(), next()]);
  // Compared as a whole at the end, so that one run shows all deviations. The order in which the
  // files finished doesn't matter.
  expect(verdicts).toEqual(VERDICTS);
});
