/** The check report: a PDF that records what the check of a document's signatures found, and what it left out. */

import { type Certificate, serialHex } from '../crypto/certificate.ts';
import { sha256Hex } from '../crypto/digest.ts';
import { displayName } from '../crypto/names.ts';
import type { Tone } from '../pdf/typesetting/page-ink.ts';
import { ReportWriter, type RowLayout } from '../pdf/typesetting/report-page.ts';
import { formatDateTimeLong, NUMBER_FORMAT } from '../ui/formats.ts';
import type { IntegrityResult } from './containers/signed-data.ts';
import type { SignatureInfo } from './read-signatures.ts';
import { REVOCATION_STATUS_TEXTS } from './revocation/answer.ts';
import type { LongTermInfo } from './revocation/long-term-info.ts';
import type { CheckedSignatures } from './signature-checks.ts';
import {
  breaksCertification,
  doubtAbout,
  invalidReason,
  isUnfit,
  shownVerdicts,
  uncheckedReason,
} from './signature-state.ts';
import { summarizeSignatures } from './signature-summary.ts';
import {
  describeAppended,
  describeField,
  describeFormat,
  describeIntegrity,
  describeKey,
  describeLaterNotes,
  describeQualification,
  formatDistinguishedName,
  ONLY_ARCHIVED,
  UNCHANGED,
  UNFIT_CERTIFICATE,
} from './signature-texts.ts';
import type { EidasInfo, Qualification } from './trust/qualification.ts';

/** A row without a value is left out. */
type Row = [label: string, value: string | undefined, tone?: Tone];

/**
 * The value column starts 108 right of the label and ends at 176 + 363.28 = 539.28, so moving `x`
 * without changing `width` shifts the right edge too.
 */
const ROW: RowLayout = {
  label: { x: 68, size: 9.5, tone: 'muted' },
  value: { x: 176, width: 363.28, size: 9.5, step: 13.5 },
  gap: 2,
};

/**
 * A missing time is accepted: whenever the formatter gives back an empty result, the words 'ohne
 * Angabe' stand in, so callers needn't test for null first.
 */
const formatReportDate = (time: Date | null | undefined) => formatDateTimeLong(time) || 'ohne Angabe';

/**
 * The tests run from worst to best and the first that applies decides the row. A broken signature
 * is therefore never worded as doubtful or as appended to, whatever else is true of it.
 */
function resultRow(signature: SignatureInfo, longTerm?: LongTermInfo): Row {
  const reason = invalidReason(signature, longTerm);
  if (reason) return ['Ergebnis', reason, 'bad'];
  // `describeIntegrity` gives the reason here, and adds a sentence on what was appended when the
  // signed version isn't the whole file.
  if (uncheckedReason(signature)) return ['Ergebnis', `Nicht prüfbar: ${describeIntegrity(signature)}`, 'muted'];
  // A doubt changes prefix and tone, not the statement about the bytes: a self-issued signature
  // over the whole file reads 'Nicht bestätigt: Das Dokument ist seit dieser Signatur
  // unverändert.' in 'warn'.
  const doubt = doubtAbout(signature);
  const tone = doubt ? 'warn' : 'ok';
  const prefix = doubt ? 'Nicht bestätigt' : 'Gültig';
  if (signature.coversWholeFile) return ['Ergebnis', `${prefix}: ${UNCHANGED}`, tone];
  if (signature.archivalOnlyAfter) return ['Ergebnis', `${prefix}: ${ONLY_ARCHIVED}`, tone];
  const appended = describeAppended(signature, 'etwa eine weitere Signatur oder Kommentare');
  // From here on something was appended, so the tone can't be 'ok' even without a doubt. Changes
  // that the certification forbids make it 'bad'; otherwise it is 'warn', and the appended
  // sentence tells how grave the change is.
  return [
    'Ergebnis',
    `${prefix} für die signierte Fassung. ${appended}`,
    breaksCertification(signature) ? 'bad' : 'warn',
  ];
}

/**
 * Gives a suffix for the time row: nothing for an intact time stamp, the bare reason when it
 * couldn't be checked, and the reason marked 'ungültig' when the check failed.
 */
function describeFault(integrity: IntegrityResult): string {
  if (integrity.ok) return '';
  return integrity.unchecked ? ` (${integrity.reason})` : ` (ungültig: ${integrity.reason})`;
}

/**
 * Names who vouches for the time. Once a signature carries a time stamp, the stamp's time replaces
 * the signer's own `signedAt`, even if the stamp is faulty; the fault then stands behind it in
 * brackets.
 */
function describeTime({ kind, signedAt, signer, timestamp }: SignatureInfo): string {
  if (kind === 'timestamp') return `${formatReportDate(signedAt)}, Dokumentzeitstempel von ${signer}`;
  if (!timestamp) return `${formatReportDate(signedAt)}, laut Unterzeichner`;
  const { time, authority, integrity } = timestamp;
  return `${formatReportDate(time)}, Zeitstempel von ${authority}${describeFault(integrity)}`;
}

/**
 * Without long-term information `entries` stays undefined, and with an empty answer list it
 * becomes an empty string; in both cases `writeSignatureReport` drops the row.
 */
function revocationRow(longTerm?: LongTermInfo): Row {
  const entries = longTerm?.answers.map(({ subject, answer }) => {
    // A certificate without an answer is still listed, so the reader sees the gap instead of
    // taking silence for a good status.
    if (!answer) return `${subject}: keine Auskunft im Dokument`;
    const since = answer.revokedAt ? ` seit ${formatReportDate(answer.revokedAt)}` : '';
    const source = `${answer.source} von ${answer.by}, Stand ${formatReportDate(answer.thisUpdate)}`;
    return `${subject}: ${REVOCATION_STATUS_TEXTS[answer.status]}${since} (${source})`;
  });
  // The order matters: a revocation before signing is tested first and gives 'bad'. If just
  // `revoked` is set, the tone is 'warn', as the signature itself isn't invalid for that reason.
  return [
    'Sperrstatus',
    entries?.join('; '),
    longTerm?.revokedBeforeSigning ? 'bad' : longTerm?.revoked ? 'warn' : 'ink',
  ];
}

/**
 * An undefined rating passes through as an undefined value, which leaves the row out. A rating
 * that isn't qualified gets the neutral 'ink', since lacking that rank is no fault of the
 * signature.
 */
function verdictRow(label: string, rating: Qualification | undefined, of: 'signature' | 'timestamp'): Row {
  return [label, rating && describeQualification(rating, of), rating?.qualified ? 'ok' : 'ink'];
}

/**
 * `isInvalid` suppresses nothing but the 'Qualifiziert' row. The other certificate details are
 * shown for a failed signature as well, because they describe the certificate and not its use.
 */
function certificateRows(signature: SignatureInfo, certificate: Certificate, isInvalid: boolean): Row[] {
  const { subject, issuer, notBefore, notAfter, qualified, qscd } = certificate;
  const device = qscd ? ', Schlüssel auf einer qualifizierten Signaturerstellungseinheit' : '';
  const validity = `${formatReportDate(notBefore)} bis ${formatReportDate(notAfter)}`;
  // Empty strings mark rows that don't apply, so their tone can be fixed: 'Verwendung' is 'bad'
  // whenever it appears. The validity row turns 'bad' on an explicit `false`; an undefined
  // `certificateValidAtSigning` counts as unknown and stays 'ink'.
  return [
    ['Inhaber', formatDistinguishedName(subject)],
    ['Aussteller', `${formatDistinguishedName(issuer)}${signature.isOwnCertificate ? ' (selbst ausgestellt)' : ''}`],
    ['Gültig', validity, signature.certificateValidAtSigning === false ? 'bad' : 'ink'],
    ['Verwendung', isUnfit(certificate) ? UNFIT_CERTIFICATE : '', 'bad'],
    ['Seriennummer', serialHex(certificate)],
    ['Schlüssel', describeKey(certificate)],
    [
      'Qualifiziert',
      qualified && !isInvalid ? `Laut Zertifikat ein qualifiziertes Zertifikat nach eIDAS${device}.` : '',
    ],
    ['Weitere Zertifikate', signature.chain.map((other) => displayName(other.subject)).join(', ')],
  ];
}

/**
 * Builds the rows in their printed order without filtering; rows whose value is empty or undefined
 * are skipped by the caller.
 */
function rowsOf(signature: SignatureInfo, longTerm?: LongTermInfo, eidas?: EidasInfo): Row[] {
  const { certificate, revisionLength, coversWholeFile } = signature;
  // This is an empty object when no trusted list is loaded or the signature is invalid or
  // unchecked, so both verdict rows disappear together.
  const verdicts = shownVerdicts(signature, longTerm, eidas);
  const missing: Row = ['Zertifikat', 'Nicht in der Signatur enthalten.', 'bad'];
  // The flag handed to `certificateRows` is wider than 'invalid': an unchecked or doubtful
  // signature sets it too. For a self-issued certificate `doubtAbout` gives 'own', the flag is
  // true, and the claim to be a qualified certificate is withheld.
  return [
    resultRow(signature, longTerm),
    ['Danach', describeLaterNotes(signature)],
    ['Zeitpunkt', describeTime(signature)],
    ['Grund', signature.reason],
    ['Ort', signature.location],
    ['Format', describeFormat(signature, longTerm) || 'unbekannt'],
    revocationRow(longTerm),
    verdictRow('eIDAS', verdicts.signature, 'signature'),
    verdictRow(signature.kind === 'timestamp' ? 'eIDAS' : 'Zeitstempel', verdicts.timestamp, 'timestamp'),
    ['Feld', describeField(signature)],
    ['Signierte Fassung', `${NUMBER_FORMAT.format(revisionLength)} Byte${coversWholeFile ? ', die ganze Datei' : ''}`],
    ...(certificate
      ? certificateRows(
          signature,
          certificate,
          !!(invalidReason(signature, longTerm) ?? uncheckedReason(signature) ?? doubtAbout(signature)),
        )
      : [missing]),
  ];
}

/**
 * Writes the fixed explanations at the end. Room is requested before each heading is written, as a
 * request made afterwards could no longer move the heading along with its text.
 */
function writeClosing(report: ReportWriter, hasTrustList: boolean): void {
  report.ensure(80);
  report.text('Was geprüft wurde', { size: 11, strong: true });
  report.text(
    'Für jede Signatur: ob der signierte Bereich der Datei unverändert ist (Prüfsumme und Signaturwert mit dem Schlüssel des Zertifikats) und ob das Zertifikat zum angegebenen Zeitpunkt gültig war. Für Zeitstempel: ob sie genau diese Signatur oder dieses Dokument bestätigen und die Signatur des Zeitstempeldienstes stimmt.',
    { size: 9.5 },
  );
  report.gap(4);
  report.ensure(32);
  report.text('Was nicht geprüft wurde', { size: 11, strong: true });
  // Just this sentence depends on the trusted list; the part on revocation that follows it is the
  // same either way.
  const trust = hasTrustList
    ? 'Ob Aussteller anerkannt sind, gilt nach dem Stand der geladenen EU-Vertrauensliste; spätere Änderungen der Liste sind nicht berücksichtigt.'
    : 'Ob die ausstellenden Stellen anerkannt sind: Die EU-Vertrauensliste war nicht geladen.';
  report.text(
    `${trust} Der Sperrstatus ist geprüft, soweit das Dokument Auskünfte dafür enthält (Validierungsdaten, PAdES B-LT); Parvela fragt beim Prüfen nicht im Netz nach.`,
    { size: 9.5 },
  );
}

/** `eidas` is given only when a trusted list is loaded. */
export async function writeSignatureReport(
  name: string,
  bytes: Uint8Array,
  checked: CheckedSignatures,
  checkedAt = new Date(),
  eidas?: ReadonlyMap<SignatureInfo, EidasInfo>,
): Promise<Uint8Array> {
  // `longTerm` and `eidas` are looked up by the signature object itself, so both maps must be
  // keyed by the very objects in `signatures`; equal copies would find nothing and their rows
  // would go missing.
  const { signatures, longTerm } = checked;
  const report = await ReportWriter.create(`Prüfbericht Signaturen: ${name}`);
  // Splits the 64 hex digits into four groups of 16. The lookahead keeps a space from being added
  // after the last group, so the result has 64 + 3 = 67 characters.
  const checksum = (await sha256Hex(bytes)).toUpperCase().replace(/.{16}(?!$)/g, '$& ');
  report.text('Prüfbericht Signaturen', { size: 20, strong: true });
  report.gap(6);
  report.text(`Dokument: ${name}`, { size: 10, tone: 'muted' });
  report.text(`Geprüft am ${formatReportDate(checkedAt)} mit Parvela`, { size: 10, tone: 'muted' });
  report.text(`SHA-256 der geprüften Datei: ${checksum}`, { size: 9, tone: 'muted' });
  report.gap(8);
  const [summary, tone] = summarizeSignatures(checked);
  report.text(summary, { size: 11, strong: true, tone });
  report.gap(10);

  // Names and reasons come from the file: with line breaks they could pose as further rows.
  const inOneLine = (text: string) => text.replace(/\s+/g, ' ');
  // Numbering follows the order of the array and starts at 1.
  for (const [index, signature] of signatures.entries()) {
    const { kind, signer } = signature;
    const title = kind === 'timestamp' ? `Dokumentzeitstempel von ${signer}` : signer || 'Unbekannt';
    report.ensure(120);
    report.text(`${index + 1}. ${inOneLine(title)}`, { size: 12, strong: true });
    for (const [label, value, tone] of rowsOf(signature, longTerm.get(signature), eidas?.get(signature))) {
      // Drops undefined and empty values alike, which is what lets the row builders return
      // placeholders. The `tone` here is the row's own and hides the summary's `tone` from above.
      if (value) report.row(label, inOneLine(value), ROW, tone);
    }
    report.gap(10);
  }
  // The test is for undefined, not for emptiness: an empty map still means that a list was loaded,
  // and the closing text must say so.
  writeClosing(report, eidas !== undefined);
  return report.finish();
}
