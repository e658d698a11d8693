/*
 * These tests take real PDF bytes through collecting, summing up and writing, then read the
 * finished report back as text. Outside programs act as judges: poppler extracts the text, openssl
 * computes the checksum, and qpdf encrypts in an older way. Where real signatures or invoices
 * would be costly to make, collected evidence is overwritten with hand-written values before the
 * report is written.
 */
import { PDFString } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { savePdf } from '../../pdf/document.ts';
import { encryptWithPassword } from '../../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../../pdf/encryption/protection-record.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { SignatureInfo } from '../../validation/read-signatures.ts';
import { documentOf, setEntries, show } from '../accessibility/page-fixture.ts';
import { writeAccessibilityReport } from './accessibility-report.ts';
import { collectEvidence, type ProtectionKind } from './collect-evidence.ts';
import { evidenceOverview } from './evidence-overview.ts';
import { writeEvidenceReport } from './evidence-report.ts';

/**
 * Opens the bytes for rendering as well, because collecting needs both views of the file. The
 * proxy is released when the test finishes, also when it fails.
 */
async function collect(bytes: Uint8Array, protection: ProtectionKind = 'none', password?: string) {
  const proxy = await openRenderDocument(bytes, { password });
  onTestFinished(() => proxy.loadingTask.destroy());
  return collectEvidence('Vertrag.pdf', { bytes, password }, proxy, protection);
}

const contract = () => documentOf(show('Vertrag', 50, 700));
/**
 * Runs of white space become one blank, so that a line break in the report can't split an expected
 * sentence.
 */
const textOf = async (report: Promise<Uint8Array>) => (await popplerText(await report)).replace(/\s+/g, ' ');

test('an encrypted file with a script in an annotation and an invoice that is none', async () => {
  const doc = await contract();
  // The script sits in the action of a link and not in the catalog's names, so only the walk
  // through all dictionaries finds it.
  setEntries(doc.getPage(0).node, {
    Annots: [{ Subtype: 'Link', Rect: [0, 0, 9, 9], A: { S: 'JavaScript', JS: PDFString.of('1') } }],
  });
  // The name promises an invoice but the content is none, which has to give the row "nicht lesbar"
  // instead of no invoice.
  await doc.attach(new TextEncoder().encode('<a/>'), 'ZUGFeRD-Invoice.xml');
  const bytes = await encryptWithPassword(await savePdf(doc), {
    userPassword: 'auf',
    ownerPassword: 'zu',
    permissions: DEFAULT_PERMISSIONS,
  });
  const evidence = await collect(bytes, 'password', 'auf');
  // The first two rows, PDF/A and accessibility, are left out; the other three have to match word
  // for word.
  expect(
    evidenceOverview(evidence)
      .slice(2)
      .map(({ text, tone }) => `${tone} ${text}`),
  ).toEqual([
    'muted Keine digitalen Signaturen.',
    'bad nicht lesbar in ZUGFeRD-Invoice.xml. 1 Regel nicht erfüllt.',
    'warn Mit Kennwort verschlüsselt (AES-256). Enthält Skripte. 1 Anlage.',
  ]);
  // The checksum is computed over the encrypted bytes, the same ones that the evidence was
  // collected from.
  const { stdout } = await runJudge('openssl', ['sha256', '-r', 'a.pdf'], { 'a.pdf': bytes });
  // The 64 hex digits become four groups of 16 in capitals, joined by blanks, as the report prints
  // them.
  const checksum = stdout
    .toUpperCase()
    .match(/\w{16}/g)!
    .join(' ');
  expect(await textOf(writeEvidenceReport(evidence))).toContain(checksum);
  const findings = await textOf(
    writeAccessibilityReport('Vertrag.pdf', { bytes, password: 'auf' }, evidence.accessibility),
  );
  expect(findings).toContain(checksum);
  // The pattern also fixes the order: failures, then warnings, then what passed.
  expect(findings).toMatch(/Nicht erfüllt Dokumenttitel: .* Hinweise Eingebettete Schriften: .* Erfüllt Echter Text: /);
});

test('an older cipher is not certified as AES-256', async () => {
  // The empty user password lets the file open without asking. `collect` is then told "none", and
  // the row must still say that the file is encrypted.
  const args = ['--encrypt', '', 'zu', '128', '--use-aes=y', '--', 'a.pdf', 'b.pdf'];
  const { files } = await runJudge('qpdf', args, { 'a.pdf': await savePdf(await contract()) });
  // Index 4 is the security row, the last of the five.
  expect(evidenceOverview(await collect(files['b.pdf']))[4].text).toMatch(
    /^Mit Kennwort verschlüsselt \(älteres Verfahren\)\. Keine Skripte/,
  );
});

test('the report tells signatures and invoice rules apart, and loses no line of a long finding', async () => {
  // The cast allows objects with only the fields that this report reads.
  const signatures = [
    { signer: 'Anna', integrity: { ok: true }, coversWholeFile: false },
    { signer: '', integrity: { ok: false, reason: 'Verändert.' }, coversWholeFile: true },
  ] as SignatureInfo[];
  // The first text repeats a sentence 300 times and ends in a phrase of its own, so text cut off
  // at a page end would be noticed. It also has no level and counts as an error, while the second
  // rule is a mere hint.
  const rules = [
    { id: 'XSD', ok: false, text: `${'Ein Element steht falsch. '.repeat(300)}Letzter Fehler.` },
    { id: 'BR-1', ok: false, text: 'Besser mit Telefon.', level: 'warning' as const },
    { id: 'BR-2', ok: true, text: '' },
  ];
  const invoice = { file: 'xrechnung.xml', profile: 'XRechnung 3.0 (CII)', rules };
  // The spread keeps the real evidence of the contract and replaces only signatures and invoice.
  const text = await textOf(
    writeEvidenceReport({ ...(await collect(await savePdf(await contract()))), signatures, invoice }),
  );
  // The last part shows that the schema isn't listed as unchecked, since the rule "XSD" gave a
  // result here.
  for (const part of [
    '2 Signaturen, davon 1 ungültig.',
    '1 Regel nicht erfüllt. 1 Hinweis.',
    'Anna: gültig für die signierte Fassung, danach wurde etwas angehängt.',
    'Unbekannt: Verändert.',
    'Letzter Fehler.',
    '1 Regel der EN 16931 und der XRechnung erfüllt.',
    'durch einen Menschen. Ob Signaturen',
  ])
    expect(text).toContain(part);
});
