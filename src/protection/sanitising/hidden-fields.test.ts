/*
 * Puts a single text field on a page, as field and widget in one dictionary, and checks whether
 * the warnings name hidden form fields. The flags decide whether it is out of sight; its value,
 * default and read-only flag decide whether somebody's entry is in it.
 */
import { expect, test } from 'vitest';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import { rawDocument } from '../secrets-fixture.ts';
import { stayingTextWarnings } from './staying-text.ts';

const { hidden, noView, print } = ANNOT_FLAGS;

test.each([
  ['an entry that another answer has hidden', 'Wolf', { F: hidden | print }, true],
  ['one that stands neither on the screen nor on paper', 'Wolf', { F: noView }, true],
  ['one that is only printed', 'Wolf', { F: noView | print }, false],
  ['one in sight', 'Wolf', { F: print }, false],
  ['an empty field', '', { F: hidden }, false],
  ['a value that the form came with', 'V 2.1', { F: hidden, Ff: 1 }, false],
  ['its default', 'Wolf', { F: hidden, DV: 'Wolf' }, false],
])(
  'before a form goes out: %s',
  async (_, value, { DV, ...entries }: { F: number; Ff?: number; DV?: string }, isNamed) => {
    const { doc, page, add, set, text } = await rawDocument();
    const V = text(value);
    const field = add({ Subtype: 'Widget', FT: 'Tx', T: text('Partner'), Rect: [0, 0, 90, 20], V, ...entries });
    if (DV) set(field, { DV: text(DV) });
    page('', { Annots: [field] });
    set(doc.catalog, { AcroForm: { Fields: [field] } });
    // Other warnings may be in the list too, so only the words for hidden fields are looked for.
    expect((await stayingTextWarnings(doc)).join().includes('ausgeblendeten Formularfeldern')).toBe(isNamed);
  },
);
