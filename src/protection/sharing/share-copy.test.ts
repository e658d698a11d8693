/*
 * Checks the way from a policy in JSON to the finished copy, mostly on real PDF bytes. Small
 * documents are built in memory, sent through `createShareCopy` or `recipientFile`, and then
 * loaded again to look at their level, metadata, claims and field flags. Visible text is read with
 * `pdftotext` through `runJudge`, so the wording is checked by a program other than the one that
 * wrote it. The expected sentences are the German ones a person sees, so a change of wording there
 * needs a change here.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { readConformanceClaims } from '../../checks/conformance-claims.ts';
import { fieldNamed, makeForm } from '../../forms/fields/fields-fixture.ts';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { replaceXmp } from '../../pdf/catalog-metadata.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { rawDocument, survivors } from '../secrets-fixture.ts';
import { readProtectionLevel } from './protection-level.ts';
import { readRecipients, recipientFile } from './recipient-files.ts';
import { createShareCopy } from './share-copy.ts';
import { DEFAULT_POLICY, describeLevelRule, validatePolicy } from './sharing-policy.ts';

/**
 * A one-page letter with a title and an author, so that a test can see which of them survive.
 * Without `level` the Info dictionary gets no "Schutzstufe", and the policy's standard applies.
 */
async function letter(level?: string): Promise<Uint8Array> {
  const { doc, page, set } = await rawDocument();
  page('BT /Helv 10 Tf 20 20 Td (Brieftext) Tj ET', { MediaBox: [0, 0, 595, 842] });
  doc.setTitle('Titel');
  doc.setAuthor('Autorin');
  if (level) set(doc.context.trailerInfo.Info as never, { Schutzstufe: pdfText(level) });
  return savePdf(doc);
}

const readText = (bytes: Uint8Array, password = '') =>
  runJudge('pdftotext', ['-raw', '-upw', password, 'a.pdf', '-'], { 'a.pdf': bytes });

// "Intern" is refused because ids are compared exactly, and the label is not the id. The other
// cases cover values that are no object, an unknown level and an unknown way.
test.each([
  [5, 'Die Richtlinie ist kein JSON-Objekt.'],
  [null, 'Die Richtlinie ist kein JSON-Objekt.'],
  [{ standard: 'Intern' }, '„standard“ muss eine der Stufen sein: oeffentlich, intern, vertraulich, streng.'],
  [
    { stufen: { geheim: {} } },
    'Die Stufe „geheim“ gibt es nicht. Erlaubt sind oeffentlich, intern, vertraulich, streng.',
  ],
  [
    { stufen: { intern: { weitergeben: 'ja' } } },
    '„weitergeben“ bei „intern“ muss frei, verschluesselt oder nein sein.',
  ],
])('the policy %j is refused', (json, message) => {
  expect(() => validatePolicy(json)).toThrow(message);
});

test('a policy changes only what it names', () => {
  // An array is an object to `typeof`, so it passes the first check, and as it has none of the
  // named fields every default stays.
  expect(validatePolicy([])).toEqual(DEFAULT_POLICY);
  // Three kinds of partial rule: one field alone, null for the whole rule, which keeps its
  // defaults, and null for the watermark, which removes it. The string "nein" is no boolean, so
  // cleaning stays on.
  const stufen = {
    oeffentlich: { wasserzeichen: ' Kopie' },
    intern: null,
    vertraulich: { wasserzeichen: null, bereinigen: 'nein' },
  };
  const policy = validatePolicy({ name: ' Stadt ', kennzeichnen: 0, stufen });
  expect(policy).toMatchObject({ name: 'Stadt', standard: 'intern', kennzeichnen: true });
  // The order is that of the keys in `DEFAULT_POLICY.stufen`; replacing a rule doesn't move its
  // key.
  expect(Object.values(policy.stufen).map(describeLevelRule)).toEqual([
    'Darf nach außen, mit Wasserzeichen für die Empfängerin oder den Empfänger.',
    'Darf nach außen, bereinigt.',
    'Nach außen nur mit Kennwort, bereinigt.',
    'Darf nicht nach außen weitergegeben werden.',
  ]);
});

// Each case meets the demands that are checked before its own, so the message proves which check
// refused. The first has a password and a recipient and still fails; in the third a recipient of
// one space counts as missing.
test.each([
  [
    ' STRENG VERTRAULICH',
    { password: 'x', recipient: 'x' },
    'Streng vertrauliche Dokumente dürfen laut Richtlinie nicht',
  ],
  ['vertraulich', { recipient: 'x' }, 'Vertrauliche Dokumente gehen laut Richtlinie nur mit Kennwort'],
  ['vertraulich', { password: 'x', recipient: ' ' }, 'Für das Wasserzeichen fehlt'],
  ['vertraulich', { password: 'x', recipient: 'x', hasHiddenPages: true }, 'XFA'],
])('no copy of a document marked "%s" with %j', async (level, options, message) => {
  await expect(createShareCopy(await letter(level), undefined, DEFAULT_POLICY, options)).rejects.toThrow(message);
});

// "geheim" is no known level, so the standard "intern" applies: the author goes, the title stays
// and the header reads INTERN. A public copy is neither cleaned nor marked.
test.each([
  ['geheim', 'intern', ['Titel'], 'Brieftext INTERN'],
  ['Öffentlich', 'oeffentlich', ['Titel', 'Autorin'], 'Brieftext'],
])('the copy of a document marked "%s" is %s', async (marked, level, kept, text) => {
  const { bytes } = await createShareCopy(await letter(marked), undefined, DEFAULT_POLICY);
  expect(readProtectionLevel(await loadPdf(bytes))).toBe(level);
  expect(await survivors(bytes, ['Titel', 'Autorin'])).toEqual(kept);
  expect((await readText(bytes)).stdout.replace(/\s+/g, ' ').trim()).toBe(text);
});

// A public document is used because it isn't cleaned, watermarked or marked, so the only step left
// to report is the lost claim.
test('the copy claims no standard that the document only pretends to follow', async () => {
  const doc = await loadPdf(await letter('Öffentlich'));
  replaceXmp(doc, '<rdf:RDF><rdf:Description pdfaid:part="3" pdfaid:conformance="B"/></rdf:RDF>');
  const claiming = await savePdf(doc);
  expect(readConformanceClaims(await loadPdf(claiming))).toEqual(['PDF/A-3b']);
  const { bytes, steps } = await createShareCopy(claiming, undefined, DEFAULT_POLICY);
  expect(readConformanceClaims(await loadPdf(bytes))).toEqual([]);
  expect(steps).toEqual([expect.stringMatching(/^PDF\/A-3b trifft nicht zu, .*„Alle Schriften eingebettet“/)]);
});

test('a confidential copy names its recipient and opens only with the password', async () => {
  const options = { recipient: ' Team Nord ', password: 'Straßenbahn', date: new Date(2026, 2, 3) };
  const { bytes, steps } = await createShareCopy(await letter('Vertraulich'), undefined, DEFAULT_POLICY, options);
  // Cleaning, watermark, header and encryption, one sentence each. A fifth would mean that a claim
  // was lost.
  expect(steps).toHaveLength(4);
  expect((await loadPdf(bytes, options.password)).getKeywords()).toBe('Ausfertigung für Team Nord');
  // Without a password `readText` passes an empty one, and `pdftotext` must fail on it.
  expect((await readText(bytes)).status).not.toBe(0);
  const { stdout } = await readText(bytes, options.password);
  // Whitespace is removed because the layout decides where it falls. Month 2 in the `Date` above
  // is March, hence 03.03.2026.
  expect(stdout.replace(/\s/g, '')).toBe('BrieftextVertraulich–fürTeamNord,03.03.2026VERTRAULICH');
});

test('every recipient gets a file of their own, equal lines once', async () => {
  // Trimming and dropping repeats leaves "Bau/Nord" and "Bau:Nord". Both become "Bau-Nord" as file
  // names, so the second entry needs "(2)", while its keywords keep the name as it was typed.
  const recipients = readRecipients('Bau/Nord\n\n Bau:Nord \nBau/Nord');
  const { name, bytes } = await recipientFile({ name: 'Plan.pdf', bytes: await letter() }, recipients, '{empfänger}');
  expect(name).toBe('Plan (Ausfertigungen).zip');
  const files = unzipSync(bytes);
  expect(Object.keys(files)).toEqual(['Plan – Bau-Nord.pdf', 'Plan – Bau-Nord (2).pdf']);
  expect((await loadPdf(files['Plan – Bau-Nord (2).pdf'])).getKeywords()).toBe('Ausfertigung für Bau:Nord');
});

// The form carries no level, so it is cleaned as "intern". The empty IBAN field must become
// visible, but "Geheim" holds a value and has to stay hidden, or the copy would reveal it.
test('a form that goes out without its scripts shows the empty fields that a choice would have brought', async () => {
  const rules = { showWhen: { field: 'Lastschrift', value: null } };
  const form = await makeForm([
    { name: 'Lastschrift', kind: 'checkbox' },
    { name: 'IBAN', rules },
    { name: 'Geheim', value: 'Diagnose', rules },
  ]);
  const doc = await loadPdf((await createShareCopy(form, undefined, DEFAULT_POLICY)).bytes);
  const isHidden = (name: string) => Boolean(annotFlags(fieldNamed(doc, name).widgets[0]) & ANNOT_FLAGS.hidden);
  expect([isHidden('IBAN'), isHidden('Geheim')]).toEqual([false, true]);
});
