/** Shortens the library's hottest paths: every edit reads and writes all names, references and object streams. */

import { PDFCrossRefStream, PDFName, PDFObjectStream, PDFRef } from '@cantoo/pdf-lib';
import { zlibSync } from 'fflate';
import { type ObjectParser, objectParser } from './parser.ts';
import { patch, privateMember } from './patch.ts';

const names = new Map<string, PDFName>();

// The library runs a regular expression before it looks for a name it knows.
patch(PDFName, 'of', (original) => (text) => {
  let name = names.get(text);
  if (!name) {
    name = original(text);
    names.set(text, name);
  }
  return name;
});

const refs = new Map<number, PDFRef>();

// The library builds a text of each reference to look for it.
patch(PDFRef, 'of', (original) => (number, generation = 0) => {
  if (generation !== 0) return original(number, generation);
  let ref = refs.get(number);
  if (!ref) {
    ref = original(number);
    refs.set(number, ref);
  }
  return ref;
});

const SLASH = 0x2f;
const HASH = 0x23;
const ENDS_NAME = new Uint8Array(256);
for (const character of '\0\t\n\f\r ()<>[]{}/%') ENDS_NAME[character.charCodeAt(0)] = 1;

// Few names hold an escape; only those go the library's slow way.
patch(
  objectParser,
  'parseName',
  (original) =>
    function (this: ObjectParser) {
      const { bytes } = this.bytes;
      let at = this.bytes.offset();
      if (bytes[at] !== SLASH) return original.call(this);
      let text = '';
      for (at++; at < bytes.length && !ENDS_NAME[bytes[at]]; at++) {
        if (bytes[at] === HASH) return original.call(this);
        text += String.fromCharCode(bytes[at]);
      }
      this.bytes.moveTo(at);
      return PDFName.of(text);
    },
);

// Objects and their list repeat themselves so much that a short search packs them nearly as well as a long one.
function packQuickly(stream: PDFObjectStream | PDFCrossRefStream): Uint8Array {
  return zlibSync(stream.getUnencodedContents(), { level: 1 });
}

patch(PDFObjectStream, 'withContextAndObjects', (original) => (context, objects, encode = true) => {
  const stream = original(context, objects, encode);
  if (encode) stream.updateContents(packQuickly(stream));
  return stream;
});

patch(PDFCrossRefStream, 'create', (original) => (dict, encode = true) => {
  const stream = original(dict, encode);
  if (encode)
    patch(
      privateMember<{ populate(): Uint8Array }>(stream, 'contentsCache'),
      'populate',
      () => () => packQuickly(stream),
    );
  return stream;
});
