/** What the program reads of the library's private state. */

import {
  type PDFDocument,
  type PDFField,
  type PDFFont,
  type PDFForm,
  type PDFObject,
  type PDFPage,
  type PDFRef,
  PDFSecurity,
} from '@cantoo/pdf-lib';
import { privateMember } from './patch.ts';

/** The form, when somebody has asked for it; else no field can have changed. */
export function openedForm(doc: PDFDocument): PDFForm | undefined {
  return privateMember<{ getValue(): PDFForm | undefined }>(doc, 'formCache').getValue();
}

/** Whether its value was set since it was last drawn. */
export function isFieldChanged(field: PDFField): boolean {
  return privateMember<() => boolean>(field, 'isDirty').call(field);
}

/** After a save the font's subset is written and takes no further letters. */
export function isFontWritten(font: PDFFont): boolean {
  return privateMember(font, 'alreadyEmbedded');
}

/** Whether the library will wrap the page's content in q and Q at the first drawing. */
export function wrapsContentOnDrawing({ node }: PDFPage): boolean {
  return !privateMember(node, 'normalized') && privateMember(node, 'autoNormalizeCTM');
}

/** The font last set on the page; the member exists only from then on. */
export function currentFont(page: PDFPage): PDFFont | undefined {
  return (page as unknown as { font?: PDFFont }).font;
}

/** After the page tree was changed behind the library's back. */
export function forgetPageList(doc: PDFDocument): void {
  privateMember<{ invalidate(): void }>(doc, 'pageCache').invalidate();
  Object.assign(doc, { pageCount: undefined });
}

export function encryptionKeyOf(security: PDFSecurity): Uint8Array {
  return privateMember(security, 'encryptionKey');
}

/** The library's encryption with a file's own key instead of a new one. Version 4 is AES, version 2 RC4. */
export function securityWithKey(encryptionKey: Uint8Array, version: 2 | 4): PDFSecurity {
  const members = { encryptionKey, keyBits: encryptionKey.length * 8, encryption: { V: version } };
  return Object.assign(Object.create(PDFSecurity.prototype), members);
}

/** All objects in no particular order. The library's own list is sorted anew on each call. */
export function indirectObjects(doc: PDFDocument): ReadonlyMap<PDFRef, PDFObject> {
  return privateMember<Map<PDFRef, PDFObject>>(doc.context, 'indirectObjects');
}
