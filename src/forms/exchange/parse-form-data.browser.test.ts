/*
 * Checks the reader of form data against small files written as strings: FDF, XFDF, plain XML and
 * JSON. Valid input must give the expected names and values in their order, and broken input must
 * throw a German message, of which the cases name a part. The last table covers the separate
 * question whether a file brings comments. The cases share the two helper constants below but no
 * state, so they can run in any order.
 */
import { describe, expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { holdsComments, parseFormData } from './parse-form-data.ts';

/**
 * Spreads the map into a list of pairs, so that a comparison also notices a changed order of the
 * names. The text goes in as UTF-8; files in another encoding need their own bytes.
 */
const read = (text: string) => [...parseFormData(new TextEncoder().encode(text))];

/**
 * Only the opening tag: each case adds its content and the closing tag, or leaves that out to
 * break off.
 */
const XFDF = '<xfdf xmlns="http://ns.adobe.com/xfdf/" xml:space="preserve">';
/**
 * Entities e1 to e12, each standing for 20 times the one before. With e0 as one letter, e12 would
 * unfold to 20^12, about 4 * 10^15 letters.
 */
const bomb = Array.from({ length: 12 }, (_, n) => `<!ENTITY e${n + 1} "${`&e${n};`.repeat(20)}">`).join('');

describe('reads', () => {
  // In the first case the kid without /T hands its value to "Person", which therefore follows
  // "Person.Name". The bare 5 among the fields is skipped, "Ohne" has no value and gets no entry,
  // and the number 7 is no text and becomes an empty one.
  test.each([
    [
      'FDF with nested fields, also when it mentions XFDF',
      `%FDF-1.2\n%<xfdf >\n1 0 obj << /FDF << /F (a.pdf) /Fields [
        << /T (Person) /Kids [ << /T (Name) /V <FEFF004D00FC> >> << /V (a\\(b\\)) >> ] >>
        << /T (Ja) /V /Yes >> << /T (Nein) /V /Off >> << /T (Farbe) /V /gr#C3#BCn >>
        << /T (Liste) /V [ (A) /B 3 ] >> << /T (Leer) /V 7 >> << /T (Ohne) >> 5
        << /T (Reich) /RV (<body><p>Nur <b>fett</b></p></body>) >> ] >> >> endobj`,
      [
        ['Person.Name', 'Mü'],
        ['Person', 'a(b)'],
        ['Ja', true],
        ['Nein', false],
        ['Farbe', 'grün'],
        ['Liste', ['A', 'B', '']],
        ['Leer', ''],
        ['Reich', 'Nur fett'],
      ],
    ],
    [
      'FDF whose parts are objects of their own',
      `%FDF-1.2\n1 0 obj << /FDF 2 0 R >> endobj 2 0 obj << /Fields [ 3 0 R << /T (b) /V (1 0 obj) >> ] >> endobj
        3 0 obj << /T (a) /V 4 0 R >> endobj 4 0 obj (Text) endobj`,
      [
        ['a', 'Text'],
        ['b', '1 0 obj'],
      ],
    ],
    [
      'XFDF with nested fields and several values',
      `<?xml version="1.0" encoding="UTF-8"?>${XFDF}<fields><field name="Person"><field name="Name"><value>Mü &amp; Co</value>
        <value-richtext>nicht</value-richtext></field></field><field name="L"><value>A</value><value>B</value></field>
        <field name="Ohne"/><field name="Reich"><value/><value-richtext><body><p>Nur <b>fett</b></p><p>zwei</p></body></value-richtext></field></fields></xfdf>`,
      [
        ['Person.Name', 'Mü & Co'],
        ['L', ['A', 'B']],
        ['Reich', 'Nur fett\nzwei'],
      ],
    ],
    [
      'XFDF whose elements have a prefix',
      '<x:xfdf xmlns:x="http://ns.adobe.com/xfdf/"><x:fields><x:field name="a"><x:value>1</x:value></x:field></x:fields></x:xfdf>',
      [['a', '1']],
    ],
    [
      'XML with the names that elements can not carry',
      `<fields xmlns:xfdf="http://ns.adobe.com/xfdf-transition/"><Name>Eva</Name>
        <_1._Betrag xfdf:original="1. Betrag">5</_1._Betrag><Name>Ada</Name></fields>`,
      [
        ['Name', ['Eva', 'Ada']],
        ['1. Betrag', '5'],
      ],
    ],
    [
      'JSON as it is',
      ' {"a":"x","b":[1,null],"__proto__":true}',
      [
        ['a', 'x'],
        ['b', [1, null]],
        ['__proto__', true],
      ],
    ],
  ])('%s', (_, text, values) => {
    expect(read(text)).toEqual(values);
  });

  test.each([
    [
      'XML in an older encoding',
      '<?xml version="1.0" encoding="ISO-8859-1"?><a><Größe>5 m²</Größe></a>',
      'Größe',
      '5 m²',
    ],
    // 0xA0 is "€" in PDF strings.
    ['an amount in FDF', '%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(Größe)/V(5 \u00a0)>>]>>>>endobj', 'Größe', '5 €'],
  ])('%s', (_, text, name, value) => {
    expect([...parseFormData(encodeLatin1(text))]).toEqual([[name, value]]);
  });
});

// The empty file is neither FDF nor JSON by its start, so it ends up with the XML reader and gets
// that message.
test.each([
  ['a JSON list', '[1]', 'Keine Formulardaten.'],
  ['FDF without fields', '%FDF-1.2\n1 0 obj << /FDF << >> >> endobj', 'keine Formulardaten im FDF-Format'],
  ['an FDF that breaks off', '%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a)/V(1)>><</T(b)/V(Mül', 'FDF-Format'],
  ['an XFDF that breaks off', `${XFDF}<fields><field name="a"><value>1</value></field>`, 'kein gültiges XML'],
  ['a bomb of entities', `<!DOCTYPE a [<!ENTITY e0 "x">${bomb}]><a><b>&e12;</b></a>`, 'kein gültiges XML'],
  ['an empty file', '', 'kein gültiges XML'],
])('refuses %s', (_, text, message) => {
  expect(() => read(text)).toThrow(message);
});

// Pairs of an empty and a filled list: the mere presence of annots or /Annots must not count as
// comments.
test.each([
  [`${XFDF}<annots/><fields/></xfdf>`, false],
  [`${XFDF}<fields/><annots>\n<text page="0"/></annots></xfdf>`, true],
  ['%FDF-1.2\n1 0 obj<</FDF<</Fields[]/Annots[]>>>>endobj', false],
  ['%FDF-1.2\n1 0 obj<</FDF<</Fields[]/Annots [ 2 0 R]>>>>endobj', true],
])('%s holds comments: %s', (text, expected) => {
  expect(holdsComments(new TextEncoder().encode(text))).toBe(expected);
});
