/*
 * Builds signed contracts from made-up authorities, adds answers and lists to them, and compares
 * what the checks make of the bytes: level, state, texts, card notes and report. The holders and
 * the stamped contract are made once and shared by the tests; `fileWith` adds the validation data
 * that a case needs, and `check` runs the file through `checkSignatures` and sums up its first
 * signature. The cases mostly differ in what is said about Anna's certificate, as the authority
 * above her is answered for by the root's list.
 */
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { readReportLines } from '../../pdf/typesetting/report-fixture.ts';
import { signPdf } from '../../signing/digital/sign-pdf.ts';
import { makeCrl, makeHolder, makeOcsp, makeTimeStamp, withTimeStamp } from '../fixtures/authorities.ts';
import { sealBy, signedContract, withAnswers, withDocumentTimeStamp } from '../fixtures/written-files.ts';
import { cardNotes } from '../panel/card-notes.ts';
import { checkSignatures } from '../signature-checks.ts';
import { writeSignatureReport } from '../signature-report.ts';
import { classifySignature } from '../signature-state.ts';
import { describeRevocation } from '../signature-texts.ts';

const root = await makeHolder('Wurzel', { extensions: ['authority'] });
const office = await makeHolder('Amt', { issuer: root, extensions: ['authority'] });
/**
 * Her certificate names the place of its list. Without that, `speaksFor` would have nothing to
 * compare and the list for other customers would count.
 */
const anna = await makeHolder('Anna', { issuer: office, extensions: ['qualified', 'listPlace'] });
const bert = await makeHolder('Bert', { issuer: office });
const responder = await makeHolder('Auskunft', { issuer: office, extensions: ['responder'] });
/**
 * Bears the same name as `office` but has a key of its own, so a comparison of names can't tell
 * them apart; the key or the signature must.
 */
const impostor = await makeHolder('Amt', { extensions: ['authority', 'responder'] });
const clock = await makeHolder('Uhr', { extensions: ['timeStamping'] });
/**
 * The moment of signing for files with the stamp. The revocation dates below are chosen to lie
 * before, on or after it.
 */
const STAMPED = '2020-06-01T12:00:00Z';
const contract = await signedContract(async (bytes) =>
  withTimeStamp(await sealBy(anna)(bytes), (value) => makeTimeStamp(clock, value, STAMPED)),
);

type Answers = Promise<Uint8Array>[];

/**
 * The root's list is in each file, which settles the certificate of `office`. A case therefore
 * shows only what its own answers do for Anna.
 */
async function fileWith(ocsps: Answers, crls: Answers = []): Promise<string> {
  return withAnswers(contract, await Promise.all(ocsps), await Promise.all([makeCrl(root), ...crls]));
}

async function check(file: string) {
  const { signatures, longTerm } = await checkSignatures(encodeLatin1(file));
  // The map is keyed by the signature objects themselves, so both must come from the same result.
  const info = longTerm.get(signatures[0])!;
  return { ...info, text: describeRevocation(info), state: classifySignature(signatures[0], info) };
}

test('the level rises with a time stamp, with answers for the whole chain, and with a time stamp over these', async () => {
  const answered = await fileWith([makeOcsp(anna, office, { by: responder })]);
  // Each file has one thing more than the one before: a plain signature, a time stamp, answers for
  // Anna and `office`, and a document time stamp over those answers.
  const files = [await signedContract(sealBy(anna)), contract, answered, await withDocumentTimeStamp(answered, clock)];
  const found = await Promise.all(files.map(check));
  expect(found.map(({ level, state }) => `${level} ${state}`)).toEqual([
    'B-B intact',
    'B-T intact',
    'B-LT intact',
    'B-LTA intact',
  ]);
  expect(found[1].text).toBe('');
  expect(found[2].text).toContain('Kein Zertifikat gesperrt, laut OCSP und CRL im Dokument (Stand 01.01.2021');
});

// Both signatures are complete, since they share the certificates and the stored answers. The
// second ends behind the document time stamp, so its `revisionLength` isn't below the sealed
// length, and having no stamp of its own it falls to B-B. The document time stamp gets no entry,
// hence two results.
test('a time stamp seals no signature that came after it', async () => {
  const sealed = await withDocumentTimeStamp(await fileWith([makeOcsp(anna, office)]), clock);
  const { longTerm } = await checkSignatures(await signPdf(encodeLatin1(sealed), { identity: anna }));
  expect([...longTerm.values()].map(({ complete, level }) => [complete, level])).toEqual([
    [true, 'B-LTA'],
    [true, 'B-B'],
  ]);
});

// An unusable source throws and `findAnswer` goes on to the next; "unknown" doesn't throw but is
// passed over as well. Anna is left without an answer while `office` has one, which gives "1 von
// 2" and keeps the level at B-T.
test.each<[string, () => Promise<string>]>([
  ['"unknown"', () => fileWith([makeOcsp(anna, office, { status: 'unknown' })])],
  ['an answer about somebody else', () => fileWith([makeOcsp(bert, office)])],
  ['an answer by somebody without the right', () => fileWith([makeOcsp(anna, office, { by: bert })])],
  ['an answer in the issuer’s name with another key', () => fileWith([makeOcsp(anna, office, { by: impostor })])],
  ['an answer from the future', () => fileWith([makeOcsp(anna, office, { at: '2098-01-01' })])],
  ['a list with another key', () => fileWith([], [makeCrl(office, [], impostor)])],
  ['a list of authorities', () => fileWith([], [makeCrl(office, [], office, 'onlyAuthorities')])],
  ['a list for other customers', () => fileWith([], [makeCrl(office, [], office, 'otherPlace')])],
  ['a list of changes', () => fileWith([], [makeCrl(office, [], office, 'onlyChanges')])],
  ['rubbish', () => fileWith([Promise.resolve(Uint8Array.of(0x30, 0))], [Promise.resolve(Uint8Array.of(1))])],
])('%s is no answer', async (_, make) => {
  expect(await check(await make())).toMatchObject({
    level: 'B-T',
    text: '1 von 2 Zertifikaten nicht gesperrt; für die übrigen fehlt eine Auskunft im Dokument.',
  });
});

// The first two cases fix the boundary: a revocation at 12:00:00, equal to the stamp, counts as
// before signing, and one at 12:00:01 doesn't. In the other two the first source has no "revoked",
// so the search must go on to the list behind it.
test.each<[string, () => Promise<string>, string]>([
  ['at the moment of signing', () => fileWith([makeOcsp(anna, office, { status: STAMPED })]), 'invalid'],
  ['a second later', () => fileWith([makeOcsp(anna, office, { status: '2020-06-01T12:00:01Z' })]), 'intact'],
  [
    'behind an "unknown"',
    () => fileWith([makeOcsp(anna, office, { status: 'unknown' })], [makeCrl(office, [[anna, '2019']])]),
    'invalid',
  ],
  [
    'behind an older "good"',
    () => fileWith([makeOcsp(anna, office, { at: '2018' })], [makeCrl(office, [[anna, '2019']])]),
    'invalid',
  ],
])('a revocation %s is found', async (_, make, state) => {
  // `revoked` is true even where the state stays intact; only the time decides whether the
  // signature suffers.
  expect(await check(await make())).toMatchObject({
    revoked: true,
    state,
    text: expect.stringMatching(/^Anna: gesperrt seit/),
  });
});

test('that a signature is older than the revocation is only believed a time stamp', async () => {
  // A month after the stamp. The first file proves its time by the stamp, the second has only the
  // time that the signer states, so its note must add the condition.
  const revoked = [await makeOcsp(anna, office, { status: '2020-07-01' })];
  const notes = [withAnswers(contract, revoked), withAnswers(await signedContract(sealBy(anna)), revoked)].map(
    async (file) => {
      const { signatures, longTerm } = await checkSignatures(encodeLatin1(file));
      return cardNotes(signatures[0], longTerm.get(signatures[0])).find(({ tone }) => tone === 'warn')?.text;
    },
  );
  expect(await Promise.all(notes)).toEqual([
    expect.stringMatching(/die Signatur bleibt gültig\.$/),
    expect.stringMatching(/gültig\. Das gilt nur, wenn die Zeit des Unterzeichners stimmt\.$/),
  ]);
});

/**
 * Lines and pages are joined with spaces, so that a phrase is found even where the report breaks
 * it.
 */
async function reportOn(file: string): Promise<string> {
  const bytes = encodeLatin1(file);
  const pages = await readReportLines(await writeSignatureReport('Vertrag.pdf', bytes, await checkSignatures(bytes)));
  return pages.flatMap((lines) => lines.map(({ text }) => text)).join(' ');
}

test('the report judges as the panel does', async () => {
  const valid = await reportOn(contract);
  expect(valid).toContain('Eine Signatur, die signierten Fassungen sind unverändert. 1. Anna Ergebnis Gültig:');
  // Four groups of 16 hex digits are 64 digits, the full 256 bits.
  expect(valid).toMatch(/SHA-256 der geprüften Datei: ([0-9A-F]{16} ){4}/);
  expect(valid).toContain('qualifiziertes Zertifikat nach eIDAS');
  expect(valid).toContain('Die EU-Vertrauensliste war nicht geladen.');

  // Revoked in 2019 and stamped in 2020, so the signature is invalid and the report must not
  // mention its qualification.
  const revoked = await reportOn(await fileWith([], [makeCrl(office, [[anna, '2019']])]));
  expect(revoked).toContain('davon 1 ungültig. 1. Anna Ergebnis Ein Zertifikat war schon vor dem Signieren gesperrt.');
  expect(revoked).not.toContain('eIDAS');
});
