/** "Konformitätsnachweis": the evidence about a file as a PDF. */

import { publishedRuleId } from '../../einvoice/rules/rule-values.ts';
import type { ReportWriter } from '../../pdf/typesetting/report-page.ts';
import { formatDateTimeLong } from '../../ui/formats.ts';
import type { SignatureInfo } from '../../validation/read-signatures.ts';
import {
  breaksCertification,
  classifySignature,
  doubtAbout,
  invalidReason,
  uncheckedReason,
} from '../../validation/signature-state.ts';
import { describeAppended } from '../../validation/signature-texts.ts';
import type { PdfaPrecheck } from '../pdfa/rules/precheck.ts';
import type { ConformanceEvidence, InvoiceEvidence } from './collect-evidence.ts';
import { countRules, evidenceOverview } from './evidence-overview.ts';
import { finishReport, ROW, startReport, writeFindings, writeSection } from './report-frame.ts';

/**
 * A failed rule is bad only if the file claims PDF/A; otherwise it is a warning. The detail is
 * added for failed rules only.
 */
function writePrecheck(writer: ReportWriter, { claim, checks }: PdfaPrecheck): void {
  for (const { ok, text, detail } of checks) {
    if (ok) writer.item(text, 'ok');
    else writer.item(detail ? `${text} ${detail}` : text, claim ? 'bad' : 'warn', 'nicht erfüllt');
  }
}

/**
 * The keys are the answers of `doubtAbout`; each text continues the sentence "unverändert, aber
 * …".
 */
const DOUBTS = {
  own: 'niemand bestätigt, wer dahintersteht',
  unfit: 'das Zertifikat ist nicht zum Signieren vorgesehen',
  expired: 'das Zertifikat war beim Signieren nicht gültig',
};

/**
 * Writes exactly one line for each signature. The state decides which helper supplies the reason,
 * and the last branch takes every state not named before it: the signed version is valid, but
 * something was appended.
 */
function writeSignatures(writer: ReportWriter, signatures: readonly SignatureInfo[]): void {
  for (const signature of signatures) {
    const { signer, signedAt } = signature;
    // A missing signer becomes "Unbekannt", and a missing time drops out together with its comma.
    const who = `${signer || 'Unbekannt'}${signedAt ? `, ${formatDateTimeLong(signedAt)}` : ''}`;
    const state = classifySignature(signature);
    if (state === 'invalid') writer.item(`${who}: ${invalidReason(signature)}`, 'bad');
    else if (state === 'unchecked') writer.item(`${who}: ${uncheckedReason(signature)}`, 'muted', 'nicht prüfbar');
    else if (state === 'intact') writer.item(`${who}: gültig, das Dokument ist seitdem unverändert.`, 'ok');
    else if (state === 'unconfirmed')
      writer.item(`${who}: unverändert, aber ${DOUBTS[doubtAbout(signature)!]}.`, 'warn');
    else if (state === 'changed') {
      // An appended change is bad if it breaks the certification, and otherwise only a warning.
      writer.item(`${who}: ${describeAppended(signature, '')}`, breaksCertification(signature) ? 'bad' : 'warn');
    } else writer.item(`${who}: gültig für die signierte Fassung, danach wurde etwas angehängt.`, 'warn');
  }
}

/**
 * Failed rules get a line each with their published number, while the passed ones are only counted
 * at the end. With three rules of which two failed, the last line says "1 Regel".
 */
function writeInvoice(writer: ReportWriter, { profile, rules }: InvoiceEvidence): void {
  const failed = rules.filter(({ ok }) => !ok);
  for (const { id, text, level } of failed)
    writer.item(text, level === 'warning' ? 'warn' : 'bad', publishedRuleId(id));
  // The profile label decides whether XRechnung is named too: "XRechnung 3.0 (CII)" matches, as
  // case is ignored.
  const standards = `der EN 16931${/xrechnung/i.test(profile) ? ' und der XRechnung' : ''}`;
  writer.item(`${countRules(rules.length - failed.length)} ${standards} erfüllt.`, 'ok');
}

/**
 * Lays out the sections from the collected evidence without running a check again. The overview
 * comes first, so a reader sees the result of all five areas before the details.
 */
export async function writeEvidenceReport(evidence: ConformanceEvidence, date = new Date()): Promise<Uint8Array> {
  const { pdfa, accessibility, signatures, invoice } = evidence;
  // The evidence extends the file description, so it can be passed for the head of the report as
  // it is.
  const writer = await startReport('Konformitätsnachweis', evidence, date);
  const writeOverview = () => {
    for (const { label, text, tone } of evidenceOverview(evidence)) writer.row(label, text, ROW, tone);
  };
  writeSection(writer, 'Überblick', writeOverview, 10);
  writeSection(writer, 'PDF/A, Vorprüfung', () => writePrecheck(writer, pdfa));
  writeFindings(writer, 'Barrierefreiheit nach PDF/UA und WCAG', accessibility);
  // Signatures and invoice get a section only if there are any; the overview has already said so
  // when there are none.
  if (signatures.length > 0) writeSection(writer, 'Signaturen', () => writeSignatures(writer, signatures));
  if (invoice) writeSection(writer, `E-Rechnung: ${invoice.profile}`, () => writeInvoice(writer, invoice));
  // A mere hint says that the schema couldn't be loaded.
  const schema = invoice?.rules.some(({ id, level }) => id === 'XSD' && level !== 'warning')
    ? ''
    : ', bei E-Rechnungen das XML-Schema';
  // `schema` is empty only if a schema rule gave a real result. It therefore names the XML schema
  // among the unchecked things also when the file has no invoice at all.
  return finishReport(
    writer,
    'Was nicht geprüft wurde',
    `Die förmliche Prüfung nach PDF/A mit veraPDF, die Lesereihenfolge, Alternativtexte und Kontraste durch einen Menschen${schema}. Ob Signaturen qualifiziert sind, zeigt der Prüfbericht der Signaturen mit der EU-Vertrauensliste.`,
  );
}
