/*
 * Checks how certificates are rated against a trusted list, from single criteria up to the notes
 * on a signature's card. Many tests share one authority, office, and a signer issued by it, anna.
 * listOf builds a list with a single service, and verdict turns the rating into the German
 * sentence that gets compared. The outcome hangs on the service's periods and on the moment asked
 * about, which verdict sets to 2020-01-01 by default.
 */
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { encodeLatin1, toBase64 } from '../../formats/bytes.ts';
import { type Holder, makeHolder } from '../fixtures/authorities.ts';
import { sealBy, signedContract } from '../fixtures/written-files.ts';
import { cardNotes } from '../panel/card-notes.ts';
import { checkSignatures, rateSignatures } from '../signature-checks.ts';
import { describeQualification } from '../signature-texts.ts';
import { matchesCriteria, qualifyCertificate } from './qualification.ts';
import {
  decodeMaybeGzip,
  parseTrustList,
  type ServicePeriod,
  type TrustCriteria,
  type TrustList,
} from './trust-list.ts';

const office = await makeHolder('Amt', { extensions: ['authority'] });
/**
 * Her key usage includes nonRepudiation, which the criteria tests rely on. She also serves as an
 * issuer that is no authority.
 */
const anna = await makeHolder('Anna', { issuer: office, extensions: ['qualified', 'onlySigning'] });

const GRANTED: ServicePeriod = { type: 'CA/QC', status: 'granted', from: '2017-01-01T00:00:00Z' };
const QUALIFIED = 'Qualifizierte elektronische Signatur nach eIDAS, Aussteller Amt AG (DE).';
const UNLISTED = 'Der Aussteller steht in keiner EU-Vertrauensliste.';

function listOf(periods = [GRANTED], { certificate } = office): TrustList {
  // The first two entries are damaged on purpose: one isn't Base64, the other decodes to the two
  // bytes 30 00, an empty sequence without subject or key. Standing before the real certificate,
  // they show that bad entries don't hide it.
  const certificates = ['kein Base64!', 'MAA=', toBase64(certificate.der)];
  return { built: '2023', lists: [], services: [{ provider: 'Amt AG', territory: 'DE', certificates, periods }] };
}

async function verdict({ certificate, chain }: Holder, list = listOf(), at = '2020-01-01'): Promise<string> {
  return describeQualification(await qualifyCertificate(certificate, chain, new Date(at), list));
}

/**
 * Criteria that assert 'all' without any condition match every certificate, so the qualifiers are
 * sure to apply.
 */
const qualifying = (...qualifiers: string[]): ServicePeriod[] => [
  { ...GRANTED, qualifications: [{ criteria: { assert: 'all' }, qualifiers }] },
];
/**
 * Begins at the very instant verdict asks about, as a date without a time is read as midnight UTC.
 * A period counts from its first instant on; one that begins a millisecond later doesn't yet.
 */
const withdrawn = { ...GRANTED, status: 'withdrawn', from: '2020-01-01T00:00:00Z' };

// A service with no period of the right type is passed over, so its issuer counts as unlisted. One
// whose period hasn't begun is still found, and reported as not recognised.
test.each<[string, ServicePeriod[], string]>([
  ['granted', [GRANTED], QUALIFIED],
  ['granted only later', [{ ...GRANTED, from: '2021-01-01T00:00:00Z' }], 'nicht als qualifiziert anerkannt.'],
  ['withdrawn in that very second', [withdrawn, GRANTED], '(Status: withdrawn)'],
  ['withdrawn later', [{ ...withdrawn, from: '2020-01-01T00:00:00.001Z' }, GRANTED], QUALIFIED],
  [
    'supervised since before eIDAS',
    [{ ...GRANTED, status: 'undersupervision', from: '2010-01-01T00:00:00Z' }],
    QUALIFIED,
  ],
  ['supervised since after it', [{ ...GRANTED, status: 'undersupervision' }], '(Status: undersupervision)'],
  ['of another type', [{ ...GRANTED, type: 'CA/PKC' }], UNLISTED],
  ['said not to qualify', qualifying('NotQualified'), 'aber kein qualifiziertes Zertifikat'],
  ['said to have no device', qualifying('QCNoQSCD'), 'fortgeschrittene Signatur mit qualifiziertem Zertifikat'],
  ['for seals', qualifying('QCForESeal'), 'Qualifiziertes elektronisches Siegel'],
])('a service that is %s', async (_, periods, expected) => {
  expect(await verdict(anna, listOf(periods))).toContain(expected);
});

test('only authorities pass qualification on', async () => {
  const under = (issuer: Holder) => makeHolder('Max Mustermann', { issuer, extensions: ['qualified'] });
  const branch = await makeHolder('Zweigstelle', { issuer: office, extensions: ['authority'] });
  // Says it is an authority, but its key is limited by onlySigning, and that must be enough to
  // stop it.
  const barred = await makeHolder('Zweigstelle', { issuer: office, extensions: ['authority', 'onlySigning'] });
  // Has the name of office but a key of its own. The lookup by name therefore hits the entry of
  // office, and only the check of who issued the certificate turns it down.
  const namesake = await makeHolder('Amt', { extensions: ['authority'] });
  expect(await verdict(await under(branch))).toBe(QUALIFIED);
  for (const issuer of [anna, barred, namesake]) expect(await verdict(await under(issuer))).toBe(UNLISTED);
  // The list vouches for an old authority that doesn't say it is one.
  const old = await makeHolder('Altes Amt');
  expect(await verdict(await under(old), listOf([GRANTED], old))).toBe(QUALIFIED);
});

// In 2020 a plain TSA service is still found, since the search accepts its type for any date, but
// it isn't recognised any more. The text then speaks of missing recognition and not of an unlisted
// issuer.
test.each([
  ['TSA', '2015-01-01', 'anerkannt nach der Signaturrichtlinie'],
  ['TSA', '2020-01-01', 'nicht als qualifiziert anerkannt'],
  ['TSA/QTST', '2020-01-01', 'Qualifizierter Zeitstempel von Amt AG (DE).'],
])('a time stamp by a service of the type %s on %s', async (type, at, expected) => {
  const list = listOf([{ type, status: 'granted', from: '2010-01-01T00:00:00Z' }]);
  // The listed certificate is rated itself, so no chain is needed.
  const rating = await qualifyCertificate(office.certificate, [], new Date(at), list, 'TSA/QTST');
  expect(describeQualification(rating, 'timestamp')).toContain(expected);
});

test('of two services with one certificate the one counts that was recognised', async () => {
  // Gives two services with one period each, where listOf with two periods would give one service
  // with a history. The unrecognised one comes first both times, so taking the first hit would
  // fail.
  const twice = (...periods: ServicePeriod[]) => ({
    ...listOf(),
    services: periods.flatMap((period) => listOf([period]).services),
  });
  const at = new Date('2021-01-01');
  expect(await verdict(anna, twice(withdrawn, GRANTED), at.toISOString())).toBe(QUALIFIED);
  const stamps = twice({ ...GRANTED, type: 'TSA' }, { ...GRANTED, type: 'TSA/QTST' });
  expect(await qualifyCertificate(office.certificate, [], at, stamps, 'TSA/QTST')).toMatchObject({ qualified: true });
});

const signs = [{ name: 'nonRepudiation', value: true }];

// Without conditions there is no true result, so 'none' holds and 'atLeastOne' fails. With the key
// usage met and the policy missing, the results are true and false: too little for 'all', enough
// for 'atLeastOne'.
test.each<[TrustCriteria, boolean]>([
  [{ assert: 'none' }, true],
  [{ assert: 'atLeastOne' }, false],
  [{ assert: 'all', unknown: true }, false],
  [{ assert: 'all', keyUsage: [signs], policySets: [['1.2.3']] }, false],
  [{ assert: 'atLeastOne', keyUsage: [signs], policySets: [['1.2.3']] }, true],
  [{ assert: 'none', nested: [{ assert: 'all', keyUsage: [signs] }] }, false],
])('criteria %j match: %s', (criteria, matches) => {
  expect(matchesCriteria(anna.certificate, criteria)).toBe(matches);
});

test('a card calls nothing qualified that is invalid, or was made with a certificate that had run out', async () => {
  const notesOn = async (file: string) => {
    const bytes = encodeLatin1(file);
    const [signature] = (await checkSignatures(bytes)).signatures;
    const eidas = (await rateSignatures(bytes, listOf())).get(signature);
    return cardNotes(signature, undefined, eidas)
      .map(({ text }) => text)
      .join(' ');
  };
  const contract = await signedContract(sealBy(anna));
  const expired = await makeHolder('Alt', { issuer: office, extensions: ['qualified'], notAfter: '2019-01-01' });
  expect(await notesOn(contract)).toContain(QUALIFIED);
  // Both amounts have the same length, so the byte range still fits and only the digest is wrong.
  expect(await notesOn(contract.replace('100 Euro', '900 Euro'))).not.toContain('eIDAS');
  expect(await notesOn(await signedContract(sealBy(expired)))).not.toContain('eIDAS');
});

test('a list is read packed or plain, and nothing else passes for one', async () => {
  const text = JSON.stringify(listOf());
  for (const file of [encodeLatin1(text), gzipSync(text)]) expect(await decodeMaybeGzip(file)).toBe(text);
  // Valid JSON that is no object, an object without any services, and text that is no JSON must
  // all end in the same message.
  for (const other of ['null', '{"services":[]}', '<html>']) {
    expect(() => parseTrustList(other)).toThrow('keine gespeicherte Vertrauensliste');
  }
});
