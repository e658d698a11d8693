/*
 * Checks what readers are told about signed PDF files: who signed, whether the content is still
 * what was signed, and why a signature is unchecked or invalid. The fixtures write each file as a
 * string with numbered objects, and later revisions are put behind it by listing only the objects
 * that they add or replace. The string is then encoded, read, classified and in part described in
 * German, and the tests compare these results. The holders and the basic contract are made once
 * and shared; this works because strings can't be altered in place, so each case derives its own
 * file.
 */
import { zlibSync } from 'fflate';
import { describe, expect, test, vi } from 'vitest';
import { popplerText } from '../../scripts/judges/pdf-judges.ts';
import { CMS_OIDS } from '../crypto/oids.ts';
import { decodeLatin1, encodeLatin1, toHex } from '../formats/bytes.ts';
import { allowedChanges } from '../pdf/certification.ts';
import { loadPdf } from '../pdf/document.ts';
import { makeHolder, makeTimeStamp, withTimeStamp } from './fixtures/authorities.ts';
import {
  appendRevision,
  catalog,
  countersigned,
  form,
  type Objects,
  page,
  pageText,
  sealBy,
  signatureValue,
  signedContract,
  stream,
  widget,
  withDocumentTimeStamp,
  withValidationData,
} from './fixtures/written-files.ts';
import { readSignatures } from './read-signatures.ts';
import { checkSignatures } from './signature-checks.ts';
import { classifyDocument, classifySignature, invalidReason, uncheckedReason } from './signature-state.ts';
import { describeDocumentState, describeIntegrity } from './signature-texts.ts';

/**
 * Both signers and the time stamp service get their certificates from this one issuer. Anna's
 * serial number matters further down, where a second certificate repeats issuer, number and keys.
 */
const office = await makeHolder('Amt', { extensions: ['authority'] });
const anna = await makeHolder('Anna', { issuer: office, serial: 5 });
const bert = await makeHolder('Bert', { issuer: office, serial: 6 });
const clock = await makeHolder('Uhr', { issuer: office, extensions: ['timeStamping'] });
const seal = sealBy(anna);
const contract = await signedContract(seal);
/**
 * The page content with another price than the contract's 100 Euro. It replaces or shadows object
 * 4, and the digits 900 are what the tests look for in the drawn text.
 */
const FORGED = pageText('900 Euro');
const DAMAGED = 'Der signierte Bereich des Dokuments ist beschädigt.';

/**
 * Latin-1 turns each character into one byte, so positions found in the string are also byte
 * offsets, as ByteRange and the object lists need them.
 */
const read = (file: string) => readSignatures(encodeLatin1(file));

/** The state of Anna's signature, and of the whole document. */
async function statesOf(file: string) {
  // The empty map stands for a document without long-term results, so the verdict rests on the
  // signatures alone.
  const signatures = await read(file);
  return [classifySignature(signatures[0]), classifyDocument(signatures, new Map())];
}

test('a signature tells who signed what, when and where', async () => {
  // The line breaks behind the contract aren't signed, yet the signature still covers the whole
  // file, and the revision ends at contract.length, before them.
  expect(await read(`${contract}\r\n\n`)).toMatchObject([
    {
      field: 'Unterschrift',
      signer: 'Anna',
      chain: [{ subject: { CN: 'Amt' } }],
      reason: 'Einverstanden',
      signedAt: new Date('2020-06-01T12:00:00Z'),
      page: 1,
      visible: true,
      revisionLength: contract.length,
      coversWholeFile: true,
      archivalOnlyAfter: false,
      integrity: { ok: true },
      certificateValidAtSigning: true,
      pades: true,
    },
  ]);
});

test('what is shown of a signature is what it covers, not what was written later', async () => {
  // Takes the body of object 7, the signature value, and appends it again with another reason and
  // year. The reader must take both from the signed revision, so the later "Abgelehnt" and 2001
  // may not show up.
  const value = /7 0 obj\n(.*)\n/.exec(contract)![1].replace('Einverstanden', 'Abgelehnt').replace('2020', '2001');
  expect(await read(appendRevision(contract, { 7: value }))).toMatchObject([
    { reason: 'Einverstanden', signedAt: new Date('2020-06-01T12:00:00Z'), coversWholeFile: false },
  ]);
});

// The level says what a certification still permits. A missing level must read like 2, the default
// of the PDF standard, which doesn't allow comments; level 3 does, so the comment is only
// mentioned there.
test.each([
  ['/P 1', 'obwohl die Zertifizierung jede Änderung ausschließt'],
  ['/P 2', 'obwohl die Zertifizierung das nicht erlaubt'],
  ['', 'obwohl die Zertifizierung das nicht erlaubt'],
  ['/P 3', 'etwa eine weitere Signatur'],
])('a document certified with "%s" tells of a later comment: %s', async (level, words) => {
  const certifies = `/Reference[<</TransformMethod/DocMDP/TransformParams<<${level}>>>>]`;
  const certified = await signedContract(seal, {
    7: signatureValue(`/SubFilter/ETSI.CAdES.detached${certifies}`),
  });
  // Object 9 is new, and page 3 is written again to list it. Without the new page the comment
  // would belong to no page.
  const [signature] = await read(appendRevision(certified, { 3: page('9 0 R'), 9: '<</Subtype/Square>>' }));
  expect(describeIntegrity(signature)).toContain(words);
});

test('a later comment in a document that its signer locked as a whole counts as a change', async () => {
  // Puts a lock into the signature field, object 6, before signing, so that the lock itself is
  // signed.
  const lock = (level: string) => ({
    6: widget('Unterschrift', 7, '50 50 250 114').replace('<<', `<</Lock<<${level}>>`),
  });
  // Returns the verdict after a comment together with the level that the signed file alone allows.
  // With /P 1 the level is 1 and the comment is a change; a lock on all fields without a level
  // limits the fields, not the document, so the same comment is only something appended.
  const stateAfterComment = async (level: string) => {
    const signed = await signedContract(seal, lock(level));
    const signatures = await read(appendRevision(signed, { 3: page('9 0 R'), 9: '<</Subtype/Square>>' }));
    return [classifyDocument(signatures, new Map()), allowedChanges(await loadPdf(encodeLatin1(signed)))];
  };
  expect(await stateAfterComment('/Action/All/P 1')).toEqual(['changed', 1]);
  expect(await stateAfterComment('/Action/All')).toEqual(['appended', undefined]);
});

test('a signature that only a page lists is found', async () => {
  // The form's field list is empty, so the widget can be reached only through the annotations of
  // the page.
  const unlisted = await signedContract(seal, { 5: '<</Fields[]>>' });
  expect(await read(unlisted)).toMatchObject([{ field: 'Unterschrift', integrity: { ok: true }, page: 1 }]);
});

test('a signed file that can’t be loaded isn’t taken for an unsigned one', async () => {
  // The text has no objects to load, only the key /ByteRange that hints at a signature. An empty
  // result would look like "no signatures", so the check has to reject.
  await expect(checkSignatures(encodeLatin1('%PDF-1.7 /ByteRange'))).rejects.toThrow('lassen sich nicht lesen');
});

// The cases are functions because many of them have to sign or stamp first; each runs inside its
// own test. What they append serves to keep the signature provable and draws nothing.
test.each<[string, () => string | Promise<string>]>([
  ['validation data', () => withValidationData(contract)],
  ['more of them', () => appendRevision(withValidationData(contract), { 20: '<</Certs[21 0 R]>>', 21: stream('x') })],
  [
    'them beside text that is packed as differences',
    async () => {
      // One row of predictor data: the leading zero byte says that the row is stored as it is, and
      // "0 0 9 9 re f" has exactly the 12 bytes that /Columns announces. A reader that ignores the
      // predictor would take the zero byte for content.
      const packed = stream(decodeLatin1(zlibSync(encodeLatin1('\x000 0 9 9 re f'))));
      const how = '<</Filter/FlateDecode/DecodeParms<</Predictor 12/Columns 12>>';
      return withValidationData(await signedContract(seal, { 4: packed.replace('<<', how) }));
    },
  ],
  ['a time stamp', () => withDocumentTimeStamp(contract, clock)],
  [
    'both, in any order',
    async () => withValidationData(await withDocumentTimeStamp(withValidationData(contract), clock)),
  ],
  [
    'a time stamp with a form’s usual fonts',
    () => withDocumentTimeStamp(contract, clock, { 5: form('30 0 R', '/DA(/Helv 0 Tf)') }),
  ],
])('a document stays unchanged when it gains %s', async (_, make) => {
  const file = await make();
  expect(await statesOf(file)).toEqual(['intact', 'intact']);
  // Intact must not come from overlooking the addition: the signature no longer covers the whole
  // file, and what follows it is recognised as archival only.
  expect((await read(file))[0]).toMatchObject({ coversWholeFile: false, archivalOnlyAfter: true });
});

/** Anna signs "100 Euro" while a second page content lies unlisted in the file, before or behind the listed one. */
async function withHiddenTwin(place: 'before' | 'behind') {
  const twin = `4 0 obj\n${FORGED}\nendobj\n`;
  // Behind, the fixture adds the twin without listing it. Before, it is smuggled in through object
  // 3: the text closes that object early, adds the twin, and opens a dummy object 9 that takes the
  // closing endobj meant for object 3.
  const file = await (place === 'behind'
    ? signedContract(seal, {}, { unlisted: twin })
    : signedContract(seal, { 3: `${page()}\nendobj\n${twin}9 0 obj\nnull` }));
  // The offset lets a later object list point at the twin inside the signed bytes.
  return { file, offset: file.indexOf(twin) };
}

// Each case draws 900 Euro while looking like harmless archival data or a time stamp. Both Anna's
// signature and the document must then be called changed.
describe('a forgery that a viewer shows is never called unchanged', () => {
  test.each<[string, () => string | Promise<string>]>([
    ['a page replaced beside validation data', () => withValidationData(contract, { 4: FORGED })],
    ['a page replaced beside a valid time stamp', () => withDocumentTimeStamp(contract, clock, { 4: FORGED })],
    ['a page replaced before validation data', () => withValidationData(appendRevision(contract, { 4: FORGED }))],
    [
      'a page replaced behind blanks that end the signed file',
      async () => withValidationData(appendRevision(`${contract} \n`, { 4: FORGED })),
    ],
    [
      'a list that points to a twin hidden in the signed bytes',
      async () => {
        // No object is added with the new price. Only the later list moves number 4 to the twin,
        // so comparing the appended objects alone would find nothing.
        const { file, offset } = await withHiddenTwin('before');
        return withValidationData(file, {}, { entries: { 4: offset } });
      },
    ],
    [
      'a hidden twin written again as if nothing changed',
      async () => withValidationData((await withHiddenTwin('behind')).file, { 4: FORGED }),
    ],
    [
      'an object that was referred to but missing',
      async () => {
        // When Anna signs, the page names two contents, of which object 9 doesn't exist and draws
        // nothing. Adding object 9 later changes the page without replacing a single signed
        // object.
        const waiting = page().replace('/Contents 4 0 R', '/Contents[4 0 R 9 0 R]');
        return withValidationData(await signedContract(seal, { 3: waiting }), { 9: FORGED });
      },
    ],
    [
      'a catalog that doubles as the page’s resources',
      async () => {
        // The page uses the catalog, object 1, as its table of drawings, and its content draws the
        // entry named DSS. When signed, the catalog has no such entry. Validation data adds /DSS
        // 20 0 R, which is expected there, and thereby makes the page draw object 20.
        const prepared = { 3: page().replace('/Font', '/XObject 1 0 R/Font'), 4: stream('/DSS Do') };
        // Turns the page content into a form drawing, the kind that Do can paint, so object 20
        // serves as validation data and as a picture at once.
        const drawing = FORGED.replace('<<', '<</Subtype/Form/BBox[0 0 595 842]');
        return withValidationData(await signedContract(seal, prepared), { 20: drawing });
      },
    ],
    [
      'a time stamp whose widget covers the page',
      () => {
        // A time stamp brings a signature field of its own. Here its rectangle is the whole page
        // of 595 by 842, and its look, object 32, draws the other price.
        const widget = '<</FT/Sig/T(Zeit)/Subtype/Widget/F 4/Rect[0 0 595 842]/V 31 0 R/AP<</N 32 0 R>>>>';
        const drawing = FORGED.replace('<<', '<</Subtype/Form/BBox[0 0 595 842]/Resources<</Font<</F 8 0 R>>>>');
        return withDocumentTimeStamp(contract, clock, { 30: widget, 32: drawing });
      },
    ],
    [
      'another catalog',
      () => {
        // A complete second document tree, from catalog 10 down to content 13. No signed object is
        // replaced; the trailer's /Root alone decides which tree is shown.
        const other = {
          10: catalog('/DSS 20 0 R').replace('2 0 R', '11 0 R'),
          11: '<</Type/Pages/Kids[12 0 R]/Count 1>>',
          12: page().replace('4 0 R', '13 0 R').replace('2 0 R', '11 0 R'),
          13: FORGED,
        };
        return withValidationData(contract, other, { trailer: '/Size 99/Root 10 0 R' });
      },
    ],
  ])('%s', async (_, make) => {
    const file = await make();
    expect(await statesOf(file)).toEqual(['changed', 'changed']);
    // Poppler has to show the other price, which proves that the file really misleads a viewer and
    // isn't merely broken.
    expect(await popplerText(encodeLatin1(file))).toContain('900');
  });
});

// Viewers may treat these files differently, or the harm is less plain, so the test doesn't ask
// for one exact state. It accepts appended or changed, but not intact.
test.each<[string, () => string | Promise<string>]>([
  ['an object without a list', () => `${contract}4 0 obj\n${FORGED}\nendobj\n`],
  ['an object behind validation data', () => `${withValidationData(contract)}4 0 obj\n${FORGED}\nendobj\n`],
  ['an unlisted object', () => withValidationData(contract, {}, { unlisted: `4 0 obj\n${FORGED}\nendobj\n` })],
  [
    'an object inside a stream',
    () => withValidationData(contract, { 21: stream(`endobj\n4 0 obj\n${FORGED}\nendobj`) }),
  ],
  ['a trailer inside a stream', () => withValidationData(contract, { 21: stream('endobj\ntrailer<</Root 9 0 R>>') })],
  [
    'a hidden twin that viewers find when they search',
    async () => withValidationData((await withHiddenTwin('behind')).file),
  ],
  ['blanks that push the end out of reach', () => contract + ' '.repeat(2000)],
  ['a freed object', () => withValidationData(contract, {}, { entries: { 4: 'free' } })],
  ['a size that cuts objects off', () => withValidationData(contract, {}, { trailer: '/Size 4/Root 1 0 R' })],
  ['a key twice', () => withValidationData(contract, { 3: page().replace('/Contents', '/Contents 9 0 R/Contents') })],
  ['another font', () => withValidationData(contract, { 8: '<</Type/Font/Subtype/Type1/BaseFont/Symbol>>' })],
  ['a script', () => withValidationData(contract, { 1: catalog('/DSS 20 0 R/OpenAction<</S/JavaScript/JS(x)>>') })],
  [
    'a comment beside a time stamp',
    () => withDocumentTimeStamp(contract, clock, { 3: page('30 0 R 9 0 R'), 9: '<</Subtype/Square>>' }),
  ],
  [
    'XFA beside a time stamp',
    () => withDocumentTimeStamp(contract, clock, { 5: form('30 0 R', '/XFA 9 0 R'), 9: stream('x') }),
  ],
  [
    'other fonts for a filled field beside a time stamp',
    async () => {
      // Anna signs a field that already holds 100 and names the font Helv. The second revision
      // gives the form a font of that name, which can change how the signed value is drawn
      // although the field isn't touched.
      const filled = await signedContract(seal, {
        3: page('9 0 R'),
        9: '<</Subtype/Widget/FT/Tx/V(100)/DA(/Helv 9 Tf)>>',
      });
      return withDocumentTimeStamp(filled, clock, {
        3: page('9 0 R 30 0 R'),
        5: form('30 0 R', '/DR<</Font<</Helv 8 0 R>>>>'),
      });
    },
  ],
  [
    'the end of a stream that was left open',
    async () => {
      // The stream announces 9500 bytes but holds only "q" before the file goes on, so by its
      // length it reaches beyond the signed end. Whatever is appended there could become page
      // content.
      const open = await signedContract(seal, {
        3: page().replace('4 0 R', '9 0 R'),
        9: '<</Length 9500>>\nstream\nq\nendstream',
      });
      // "stream" and its line break are 7 characters, so this is where the data begins, plus the
      // announced 9500 bytes.
      const end = open.indexOf('stream\nq') + 7 + 9500;
      // The percent sign, the filling and the line break add up to end - open.length characters.
      // The new endstream thus starts exactly at end, and the announced length comes true only
      // through the appended bytes.
      return withValidationData(`${open}%${'x'.repeat(end - open.length - 2)}\nendstream\n`);
    },
  ],
])('%s counts as a change', async (_, make) => {
  // Checks Anna's signature and the whole document, each on its own.
  for (const state of await statesOf(await make())) expect(['appended', 'changed']).toContain(state);
});

/**
 * The text field that the cases between two signatures fill in, usually as object 9. It lies from
 * y 200 to 220, where the page has its dotted line.
 */
const filled = (value: string) => `<</FT/Tx/T(Ort)/Subtype/Widget/Rect[50 200 250 220]/V(${value})>>`;
const note = '<</Type/Annot/Subtype/Text/Rect[10 10 30 30]/Contents(Geprüft)>>';
/** A text box at the price, with this drawing. */
const textBox = (drawing: string): Objects => ({
  3: page('9 0 R 30 0 R 10 0 R'),
  10: '<</Subtype/FreeText/Rect[40 690 190 720]/AP<</N 11 0 R>>>>',
  11: stream(drawing).replace('<<', '<</Subtype/Form/BBox[0 0 150 30]'),
});
/**
 * Leaves out /AP, so readers have to draw the box themselves from its keys. The kind may bring
 * further keys along: "/FreeText/C[1 1 1]" adds a white background, which hides the price, while
 * "/FreeText" alone doesn't.
 */
const withoutDrawing = (kind: string): Objects => ({
  3: page('9 0 R 30 0 R 10 0 R'),
  10: `<</Subtype${kind}/Rect[40 690 190 720]/Contents(900 Euro)>>`,
});
/**
 * Draws text in a box whose lower left corner is at 40, 690 on the page. So "44 10 Td" starts at
 * 84, 700, which is the baseline of the price, and "44 25 Td" starts 15 higher, at 715.
 */
const letters = (text: string): Objects => {
  const box = textBox(`BT ${text} ET`);
  return { ...box, 11: box[11].replace('<<', '<</Resources<</Font<</F 8 0 R>>>>') };
};
/**
 * Separates what a field holds, in object 9, from what its look draws, in object 11. The color
 * goes before the text and may also paint a ground first.
 */
const shownField = (shown: string, held: string, color = ''): Objects => ({
  9: filled(held).replace('>>', '/AP<</N 11 0 R>>>>'),
  11: letters(`${color} /F 12 Tf 2 5 Td (${shown}) Tj`)[11],
});
/**
 * The digits start at x 2. Operators given as before run ahead of them, those given as after
 * follow in white. So "0 0 7 20 re f" afterwards paints over the first digit, and a clip from x 9
 * beforehand cuts it off, although the text in the stream still reads 900.
 */
const shownDigits = (after: string, before = ''): Objects => {
  const field = shownField('900', '900');
  const drawing = `${before} BT /F 12 Tf 2 5 Td (900) Tj ET 1 g ${after}`;
  return {
    ...field,
    11: stream(drawing).replace('<<', '<</Resources<</Font<</F 8 0 R>>>>/Subtype/Form/BBox[0 0 200 20]'),
  };
};
/** Lines around these boxes. */
const pen = (boxes: number[][]): Objects => ({
  3: page('9 0 R 30 0 R 10 0 R'),
  10: `<</Subtype/Ink/Rect[100 690 190 720]/InkList[${boxes.map(([a, b, c, d]) => `[${a} ${b} ${c} ${b} ${c} ${d} ${a} ${d}]`).join('')}]>>`,
});
/**
 * The drawing is a filled white box, so the price stays readable only if the graphics state blends
 * it. With an empty use the state is listed in the resources but not applied, and the box covers
 * the text.
 */
const highlight = (state: string, use = '/G gs'): Objects => ({
  ...textBox(''),
  10: '<</Subtype/Highlight/Rect[40 690 190 720]/AP<</N 11 0 R>>>>',
  11: stream(`${use} 1 g 0 0 150 30 re f`).replace(
    '<<',
    `<</Subtype/Form/BBox[0 0 150 30]/Resources<</ExtGState<</G<<${state}>>>>>>`,
  ),
});
/**
 * An entry that paints the whole field white before its text, as a field with a background would.
 * The dots beneath it are meant to be written on, so hiding them must not count.
 */
const ENTRY_ON_WHITE: Objects = {
  9: filled('Köln').replace('>>', '/AP<</N 11 0 R>>>>'),
  11: letters('1 g 0 0 200 20 re f 0 g /F 12 Tf 2 5 Td (Köln) Tj')[11],
};
/**
 * The page that is signed first. Its second text line is set 495 below the first, at 700 - 495 =
 * 205, which puts the dots inside the empty field from y 200 to 220.
 */
const withFormField = {
  3: page('9 0 R'),
  4: stream('BT /F 20 Tf 50 700 Td (100 Euro) Tj 0 -495 Td (.........) Tj ET'),
  5: form('9 0 R'),
  9: filled(''),
};

// Each case names what the second signer's revision contains. The state covering exists only in
// this table: it is classified as changed but gets a sentence of its own. Pairs that differ in one
// detail, such as a box over the price and the same box over the dots, mark the border between the
// states.
test.each<[string, string, Objects]>([
  ['nothing', 'intact', {}],
  ['a form entry', 'intact', { 9: filled('Köln') }],
  ['a form entry on the text beneath it', 'intact', ENTRY_ON_WHITE],
  ['a comment', 'intact', { 3: page('9 0 R 30 0 R 10 0 R'), 10: note }],
  ['a size written with other digits', 'intact', { 3: page('9 0 R 30 0 R').replace('595 842', '595.0001 842.0') }],
  ['another price', 'changed', { 4: FORGED }],
  ['a box over the price', 'covering', textBox('1 g 0 0 150 30 re f')],
  [
    'a box over the price that only paper shows',
    'covering',
    { ...textBox('1 g 0 0 150 30 re f'), 10: '<</Subtype/Stamp/F 36/Rect[40 690 190 720]/AP<</N 11 0 R>>>>' },
  ],
  [
    'a box on a line to write on',
    'intact',
    { ...textBox('1 g 0 0 150 30 re f'), 10: '<</Subtype/FreeText/Rect[40 195 190 225]/AP<</N 11 0 R>>>>' },
  ],
  ['a broad white pen over the price', 'covering', textBox('1 G 30 w 0 15 m 150 15 l S')],
  ['a shading over the price', 'covering', textBox('/S sh')],
  ['a white box over the price that readers draw', 'covering', withoutDrawing('/FreeText/C[1 1 1]')],
  ['a text over the price without a background', 'intact', withoutDrawing('/FreeText')],
  ['one huge white letter over the price', 'covering', letters('1 g /F 90 Tf 0 -10 Td (I I) Tj')],
  ['white letters over the price', 'covering', letters('1 1 1 rg /F 20 Tf 10 10 Td (MMMM) Tj')],
  ['zeros right behind the price', 'covering', letters('/F 20 Tf 44 10 Td (000) Tj')],
  ['zeros behind the price drawn with a pen', 'covering', pen([[84, 700, 90, 714]])],
  ['a tick beside the price', 'intact', pen([[93, 700, 103, 714]])],
  ['a word of its own above the price', 'intact', letters('/F 12 Tf 44 25 Td (2026) Tj')],
  ['a field that shows what it holds', 'intact', shownField('900', '900')],
  ['a field that shows another value', 'changed', shownField('900', '100')],
  ['a field with a box over its first digit', 'changed', shownDigits('0 0 7 20 re f')],
  ['a field whose first digit is cut off', 'changed', shownDigits('', '9 0 200 20 re W n')],
  ['a field with a frame and a ground', 'intact', shownDigits('0 0 200 20 re S', '1 g 0 0 200 20 re f 0 g')],
  [
    'a field whose last digits are too small to be read',
    'changed',
    { ...shownField('', '900'), 11: letters('/F 12 Tf 2 5 Td (9) Tj /F 0.2 Tf (00) Tj')[11] },
  ],
  ['a field with black letters on black', 'changed', shownField('900', '900', '0 g 0 0 200 20 re f')],
  ['a field that shows white letters', 'changed', shownField('900', '900', '1 g')],
  ['a field that shows nothing', 'changed', shownField('', '900')],
  [
    'a field whose value is drawn as lines',
    'changed',
    { ...shownField('', '100'), 11: stream('2 5 8 12 re S').replace('<<', '<</Subtype/Form/BBox[0 0 200 20]') },
  ],
  ['a highlight over the price', 'intact', highlight('/BM/Multiply')],
  ['a highlight that lets nothing through', 'covering', highlight('/BM/Normal')],
  ['a highlight that lets next to nothing through', 'covering', highlight('/ca 0.99')],
  ['a highlight that lists a way to shine through and doesn’t take it', 'covering', highlight('/BM/Multiply', '')],
  ['a frame around the price', 'intact', textBox('0 0 150 30 re S')],
  ['another font', 'changed', { 8: '<</Type/Font/Subtype/Type1/BaseFont/Symbol>>' }],
  ['a turned page', 'changed', { 3: page('9 0 R 30 0 R', '/Rotate 180') }],
  ['a second page', 'changed', { 2: '<</Type/Pages/Kids[3 0 R 10 0 R]/Count 2>>', 10: page() }],
  [
    'a form field of its own',
    'changed',
    { 3: page('9 0 R 30 0 R 10 0 R'), 5: form('9 0 R 30 0 R 10 0 R'), 10: filled('9') },
  ],
  ['a moved form field', 'changed', { 9: filled('Köln').replace('[50 200', '[50 600') }],
  ['a link', 'changed', { 3: page('9 0 R 30 0 R 10 0 R'), 10: '<</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(x)>>>>' }],
  [
    'another look of the first signature',
    'changed',
    { 6: '<</FT/Sig/T(Unterschrift)/Subtype/Widget/Rect[0 0 595 842]/P 3 0 R/V 7 0 R>>' },
  ],
  ['an attachment', 'changed', { 1: catalog('/Names<</EmbeddedFiles<</Names[(a)10 0 R]>>>>'), 10: '<</F(a)>>' }],
  ['a page that is a comment, too', 'changed', { 8: '<</Type/Font/Subtype/Text/BaseFont/Symbol/AP 9 0 R>>' }],
])('with %s between two signatures the document is %s', async (_, state, objects) => {
  const first = await signedContract(seal, withFormField);
  // The widget of the second signature, object 30, has to be listed by page and form. The case
  // comes last in the spread, so it can replace these two objects, but must then list 30 itself.
  const both = { 3: page('9 0 R 30 0 R'), 5: form('9 0 R 30 0 R'), ...objects };
  const signatures = await read(await countersigned(first, sealBy(bert), both));
  // Both signatures hold by their bytes in each case, since Bert signs the change as well. The
  // verdict can therefore come only from comparing the two signed revisions.
  expect(signatures.map(({ integrity }) => integrity.ok)).toEqual([true, true]);
  expect(classifyDocument(signatures, new Map())).toBe(state === 'covering' ? 'changed' : state);
  // The two sentences for a changed document tell covered, added or replaced text apart from other
  // changes of the content.
  expect(describeDocumentState(signatures, classifyDocument(signatures, new Map()))).toBe(
    {
      intact: 'Dokument seit der letzten Signatur unverändert',
      covering: 'Zwischen den Signaturen wurde Text verdeckt, ergänzt oder ersetzt',
      changed: 'Zwischen den Signaturen wurde der Inhalt geändert',
    }[state],
  );
});

// White ground under an entry hides what is printed there. Over "4711" that is a change, unless
// the field already had a white background when it was signed; the pattern "__.__.20__" is there
// to be filled in, so covering it is fine.
test.each([
  ['4711', '', 'changed'],
  ['4711', '/MK<</BG[1]>>', 'intact'],
  ['__.__.20__', '', 'intact'],
])(
  'an entry on white over "%s", in a field that had "%s" when it was signed, leaves it %s',
  async (text, look, state) => {
    // Drops the empty value and puts the look in its place, so the field is truly unfilled at the
    // first signature.
    const empty = filled('').replace('/V()', look);
    const beneath = stream(`BT /F 12 Tf 55 205 Td (${text}) Tj ET`);
    const first = await signedContract(seal, { ...withFormField, 4: beneath, 9: empty });
    // The look is repeated in the filled field. Otherwise the background would vanish between the
    // signatures and be a second difference.
    const entry = { ...ENTRY_ON_WHITE, 9: ENTRY_ON_WHITE[9].replace('/V', `${look}/V`) };
    const both = { 3: page('9 0 R 30 0 R'), 5: form('9 0 R 30 0 R'), ...entry };
    const signatures = await read(await countersigned(first, sealBy(bert), both));
    expect(classifyDocument(signatures, new Map())).toBe(state);
  },
);

/** A box of a form that leaves the drawing to readers, or with this object as its look. */
const UNDRAWN = (look?: number) =>
  `<</FT/Btn/T(Garage)/V/Off/AS/Off/AP<</N<</Ja<<>>${look ? `/Off ${look} 0 R` : ''}>>>>/Subtype/Widget/Rect[70 500 80 510]>>`;
/**
 * What stands on the page when Anna signs, by object number. The keys also serve as the page's
 * list of annotations, which is why the tick's drawing, object 20, isn't in here. Objects 16 to 18
 * hold exactly what the form presets, to tell a preset that matters from a mere hint.
 */
const PRICE = {
  9: '<</FT/Tx/T(Preis)/V(100)/Subtype/Widget/Rect[50 200 250 220]>>',
  10: '<</Subtype/FreeText/Rect[50 300 250 320]/Contents(100 Euro)>>',
  11: '<</Subtype/StrikeOut/Rect[50 400 250 420]/QuadPoints[50 420 250 420 50 400 250 400]>>',
  12: '<</FT/Btn/T(Ja)/V/Ja/AS/Ja/AP<</N<</Ja 20 0 R>>>>/Subtype/Widget/Rect[50 500 60 510]>>',
  13: note,
  14: '<</FT/Tx/T(Rabatt)/F 2/Subtype/Widget/Rect[50 550 250 570]>>',
  15: '<</FT/Btn/Ff 65536/T(Preis ansehen)/MK<</CA(100 Euro)>>/Subtype/Widget/Rect[50 600 250 620]>>',
  16: '<</FT/Tx/T(Miete)/V(1.250,00)/DV(1.250,00)/Subtype/Widget/Rect[50 625 250 645]>>',
  17: '<</FT/Tx/T(Name)/V(Vor- und Nachname)/DV(Vor- und Nachname)/Subtype/Widget/Rect[50 650 250 670]>>',
  18: '<</FT/Tx/T(Tiere)/V(Nicht erlaubt)/DV(Nicht erlaubt)/Subtype/Widget/Rect[300 650 400 670]>>',
  19: '<</FT/Tx/T(Ort)/Subtype/Widget/Rect[300 625 400 645]>>',
  21: UNDRAWN(),
};
const TICK = (lines: string) => stream(lines).replace('<<', '<</Subtype/Form/BBox[0 0 10 10]');
/**
 * Locks only the field "Ort", object 19. That field is empty, so an entry there would be accepted
 * without the lock.
 */
const LOCK =
  '/Reference[<</TransformMethod/FieldMDP/TransformParams<</Action/Include/Fields[(Ort)]>>>>]/SubFilter/ETSI.CAdES.detached';
const refs = (numbers: readonly string[]) => numbers.map((number) => `${number} 0 R`).join(' ');
/** The signed page with the second signature, but without this comment. */
const pageWithout = (removed: string) => page(refs([...Object.keys(PRICE).filter((key) => key !== removed), '30']));

// The second column is either intact or a part of the expected sentence. A preset may count or
// not: a name may replace "Vor- und Nachname", but "Erlaubt" may not replace "Nicht erlaubt". The
// hexadecimal rent is the same 1.250,00 in UTF-16, so values must be compared decoded.
test.each<[string, string, Objects]>([
  ['a note edited', 'intact', { 13: note.replace('Geprüft', 'Erledigt') }],
  ['a note removed', 'intact', { 3: pageWithout('13') }],
  [
    'another number in a filled field',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 9: PRICE[9].replace('100', '900') },
  ],
  [
    'another rent than the form presets',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 16: PRICE[16].replace('1.', '2.') },
  ],
  [
    'the same rent in another encoding',
    'intact',
    { 16: PRICE[16].replace('/V(1.250,00)', '/V<feff0031002e003200350030002c00300030>') },
  ],
  [
    'other words than the form presets',
    'wurden ausgefüllte oder gesperrte',
    { 18: PRICE[18].replace('(Nicht e', '(E') },
  ],
  ['an entry in a field that the signature locks', 'gesperrte', { 19: PRICE[19].replace('/Sub', '/V(Ulm)/Sub') }],
  ['a name in place of the hint', 'intact', { 17: PRICE[17].replace('Vor- und Nachname', 'Jan') }],
  [
    'a filled field hidden',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 9: PRICE[9].replace('/T(', '/F 2/T(') },
  ],
  [
    'a filled field in white letters',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 9: PRICE[9].replace('/T(', '/DA(/F 12 Tf 1 g)/T(') },
  ],
  ['a filled field in blue letters', 'intact', { 9: PRICE[9].replace('/T(', '/DA(/F 12 Tf 0 0 0.5 rg)/T(') }],
  ['an empty field shown', 'wurden ausgefüllte oder gesperrte Felder geändert', { 14: PRICE[14].replace('/F 2', '') }],
  [
    'a button with another caption',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 15: PRICE[15].replace('100', '900') },
  ],
  ['an undrawn box that gets its frame', 'intact', { 21: UNDRAWN(22), 22: TICK('1 g 1 1 8 8 re B') }],
  [
    'an undrawn box drawn as ticked',
    'wurden ausgefüllte',
    { 21: UNDRAWN(22), 22: TICK('1 1 8 8 re S 2 4 m 4 2 l 8 8 l S') },
  ],
  ['a tick that is drawn as none', 'wurden ausgefüllte oder gesperrte', { 20: TICK('') }],
  [
    'a tick taken back',
    'wurden ausgefüllte oder gesperrte Felder geändert',
    { 12: PRICE[12].replaceAll('/Ja/', '/Off/') },
  ],
  ['another number in a text box', 'ersetzt', { 10: PRICE[10].replace('100', '900') }],
  ['a text box moved', 'ersetzt', { 10: PRICE[10].replace('300', '600') }],
  ['a text box removed', 'ersetzt', { 3: pageWithout('10') }],
  ['a struck clause restored', 'ersetzt', { 3: pageWithout('11') }],
])('what was filled in and drawn when a document was signed: %s', async (_, expected, objects) => {
  const annots = refs(Object.keys(PRICE));
  // Objects 10, 11 and 13 are missing because they are comments: they belong to the page but not
  // to the form.
  const fields = refs(['9', '12', '14', '15', '16', '17', '18', '19', '21']);
  const first = await signedContract(seal, {
    3: page(annots),
    5: form(fields),
    7: signatureValue(LOCK),
    20: TICK('0 0 m 9 9 l S'),
    ...PRICE,
  });
  // The case is spread last, so that a page without one of the comments can replace the page that
  // lists them all.
  const both = { 3: page(`${annots} 30 0 R`), 5: form(`${fields} 30 0 R`), ...objects };
  const signatures = await read(await countersigned(first, sealBy(bert), both));
  const state = classifyDocument(signatures, new Map());
  // Both kinds of words, for fields and for drawn text, stand for the same state; only the
  // sentence below tells them apart.
  expect(state).toBe(expected === 'intact' ? 'intact' : 'changed');
  if (expected !== 'intact') expect(describeDocumentState(signatures, state)).toContain(expected);
});

test('a certificate that its holder made is said to be one, for the document as well', async () => {
  const stranger = await makeHolder('Anna');
  // Anna's confirmed signature comes second and doesn't lift the first one: a single self-made
  // certificate decides for the document.
  const signatures = await read(await countersigned(await signedContract(sealBy(stranger)), seal));
  expect(classifyDocument(signatures, new Map())).toBe('unconfirmed');
  expect(classifySignature((await read(await signedContract(sealBy(stranger))))[0])).toBe('unconfirmed');

  const { keys } = stranger;
  // The issuer carries the office's name, but its key is the stranger's own, so the certificate is
  // signed with the very key that it certifies. Comparing the names of holder and issuer wouldn't
  // reveal that.
  const disguised = await makeHolder('Anna', { issuer: { ...office, key: keys.privateKey }, keys });
  expect(classifySignature((await read(await signedContract(sealBy(disguised))))[0])).toBe('unconfirmed');
});

test.each(['onlyEncrypting', 'onlyServers'] as const)(
  'a signature with the certificate of a web server (%s) says that it isn’t for signing',
  async (use) => {
    // The certificate comes from the same issuer as Anna's, so nothing but its permitted use can
    // cause the remark.
    const server = await makeHolder('www.example.org', { issuer: office, extensions: [use] });
    const signatures = await read(await signedContract(sealBy(server)));
    const state = classifyDocument(signatures, new Map());
    expect(describeDocumentState(signatures, state)).toContain('nicht zum Signieren vorgesehen');
  },
);

// The old format's name is filled with a blank to the 19 characters of the one it replaces, so the
// offsets still fit. Signed bytes do change, yet a signature that can't be checked must not be
// called invalid.
test.each<[string, () => string | Promise<string>, string]>([
  ['an old format', () => contract.replace('ETSI.CAdES.detached', 'adbe.x509.rsa_sha1 '), 'Das veraltete Format'],
  [
    'a page without the platform’s cryptography',
    () => {
      // Replaces the platform's crypto object by one without subtle, as on a page that isn't
      // served over HTTPS. The contract was signed when the module loaded, so only the reading has
      // to cope.
      vi.stubGlobal('crypto', { getRandomValues: () => {} });
      return contract;
    },
    'HTTPS',
  ],
])('%s leaves a signature unchecked, not invalid', async (_, make, reason) => {
  const [signature] = await read(await make());
  // Runs before the expectations, so that a failing one doesn't leave later tests without
  // cryptography.
  vi.unstubAllGlobals();
  expect(uncheckedReason(signature)).toContain(reason);
  expect([invalidReason(signature), classifySignature(signature)]).toEqual([undefined, 'unchecked']);
});

const [, range, gap] = /ByteRange(\[.*?\])\/Contents(<\w+>)/.exec(contract)!;
/**
 * The range reads 0, length of the first piece, start of the second, length of the second. So the
 * gap with the signature value lies from gapStart up to gapEnd, and the leading 0 is skipped.
 */
const [, gapStart, gapEnd, rest] = range.match(/\d+/g)!.map(Number);
/**
 * Fills a shorter range with blanks to the old length, so that the bytes behind it don't move and
 * the range is the only thing wrong.
 */
const withRange = (text: string) => contract.replace(range, text.padEnd(range.length));

/** The signed pieces stay as they are, and the forger's objects go between them. */
function wrapped(): string {
  // Closes the signed object 7 with the old signature value, adds the other page content, and
  // opens a new object 7 whose range leaves out everything inserted.
  const filling = (end: number) => {
    // Padding to 40 characters makes the length independent of how many digits end has. Otherwise
    // the length measured with 0 would be too short for the real offset.
    const numbers = `[0 ${gapStart} ${end} ${rest}]`.padEnd(40);
    return `${gap}>>\nendobj\n4 0 obj\n${FORGED}\nendobj\n7 0 obj\n<</Type/Sig/ByteRange${numbers}/Contents${gap}`;
  };
  // The second piece starts at gapStart plus the length of the filling. The hashed bytes are
  // therefore the original ones, and only the oversized gap gives the insertion away.
  return contract.slice(0, gapStart) + filling(gapStart + filling(0).length) + contract.slice(gapEnd);
}

/** Anna signed some other bytes; the forger cuts them in two and builds a document behind them. */
async function builtAroundOtherBytes(): Promise<string> {
  // The signed text has 21 bytes: 10 up to and including the second percent sign, and 11 from
  // "Bis" to the line break.
  const hex = `<${toHex(await seal(encodeLatin1('%PDF-1.7\n%Bis morgen\n')))}>`;
  const head = `%PDF-1.7\n%${hex}Bis morgen\n`;
  // The range 0, 10 and 10 + hex.length, 11 joins those 21 bytes again, so the signature itself
  // fits. But what it leaves out is the hex in the comment at the top, not the /Contents of this
  // value, and the document behind it isn't covered.
  const value = `<</Type/Sig/ByteRange[0 10 ${10 + hex.length} 11]/Contents${hex}>>`;
  return head + contract.slice(9).replace(/(7 0 obj\n).*/, `$1${value}`);
}

/**
 * Signs the contract and attaches a time stamp to the signature. The stamp function gets the value
 * that a proper stamp covers; a case can ignore it, as the one for "x" does, or stamp it in a
 * wrong way.
 */
const stamped = (stamp: (value: Uint8Array) => Promise<Uint8Array>) =>
  signedContract(async (bytes) => withTimeStamp(await seal(bytes), stamp));

// Ranges that don't describe the file with exactly the signature value left out share one message.
// The other cases keep the range in order and fail at the content, the signature value, the
// certificate or the time stamp, each with its own reason.
test.each<[string, () => string | Promise<string>, string]>([
  [
    'a changed byte',
    () => contract.replace('100 Euro', '900 Euro'),
    'Das Dokument wurde nach dem Signieren verändert.',
  ],
  ['objects wrapped into the gap', wrapped, DAMAGED],
  ['a signature over other bytes', builtAroundOtherBytes, DAMAGED],
  ['a range that runs backwards', () => withRange('[0 100 90 10]'), DAMAGED],
  ['a range beyond the file', () => withRange(`[0 ${gapStart} ${gapEnd} ${rest + 1}]`), DAMAGED],
  ['a range that begins late', () => withRange(`[1 ${gapStart} ${gapEnd} ${rest}]`), DAMAGED],
  ['a range of six numbers', () => withRange(`[0 ${gapStart} ${gapEnd} ${rest} 0 0]`), DAMAGED],
  ['a range that is null', () => withRange(' null'), DAMAGED],
  ['no signature value', () => contract.replace(gap, ' null'.padEnd(gap.length)), DAMAGED],
  [
    'an empty signature value',
    () => contract.replace(gap, gap.replace(/\w/g, '0')),
    'Die Signatur lässt sich nicht lesen.',
  ],
  [
    'another certificate for the same key',
    async () => {
      // Same issuer, serial number and keys as Anna's, so neither the number nor the public key
      // tells the two certificates apart.
      const { certificate } = await makeHolder('Bundeskanzleramt', { issuer: office, serial: 5, keys: anna.keys });
      return signedContract(sealBy({ ...anna, chain: [certificate] })).then((file) => {
        // Both certificates lie side by side in the signature value. Swapping their order puts the
        // other name first and keeps the total length; the gap isn't signed, so the document's
        // bytes still match.
        const [own, other] = [toHex(anna.certificate.der), toHex(certificate.der)];
        return file.replace(own + other, other + own);
      });
    },
    'Die Signatur passt nicht zum Zertifikat',
  ],
  [
    'a time stamp for other data',
    () => stamped(() => makeTimeStamp(clock, encodeLatin1('x'))),
    'gehört nicht zu diesen Daten',
  ],
  [
    'a data signature relabelled as a time stamp',
    () => stamped((value) => makeTimeStamp(clock, value, '2001-01-01', CMS_OIDS.data)),
    'nicht als Zeitstempel signiert',
  ],
  [
    'a time stamp by an ordinary certificate',
    () => stamped((value) => makeTimeStamp(anna, value)),
    'nicht für Zeitstempel',
  ],
])('%s makes the signature invalid', async (_, make, reason) => {
  const [signature] = await read(await make());
  expect(invalidReason(signature)).toContain(reason);
});

test('a certificate that has run out counts as valid only with a time stamp from before', async () => {
  // The certificate ends on 2019-01-01, while the contract claims to be signed on 2020-06-01.
  const old = sealBy(await makeHolder('Alt', { notAfter: '2019-01-01' }));
  const early = async (bytes: Uint8Array) =>
    withTimeStamp(await old(bytes), (value) => makeTimeStamp(clock, value, '2018-01-01'));
  // Without a stamp the claimed date of 2020 counts, which is too late. The stamp from 2018-01-01
  // proves that the signature existed while the certificate was valid, whatever date the document
  // claims.
  expect((await read(await signedContract(old)))[0].certificateValidAtSigning).toBe(false);
  expect((await read(await signedContract(early)))[0].certificateValidAtSigning).toBe(true);
});
