/** Finds or makes the field that takes a signature, and touches as little of the document as it can. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  type PDFPage,
  type PDFRef,
} from '@cantoo/pdf-lib';
import { readableFieldName } from '../../forms/fields/field-names.ts';
import { hasFlag } from '../../forms/fields/form-fields.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { resolveDict, resolveItems, resolveObject } from '../../pdf/object-readers.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { engineId, type FormField, fieldPageNumber, formFields } from '../../validation/signature-fields.ts';
import { SigningError } from './byte-range.ts';

export interface UnsignedSignatureField {
  /** Fully qualified. */
  name: string;
  /** Counted from 1. */
  page: number | null;
}

export interface SignaturePlace {
  /** Counted from 0. */
  page: number;
  rect: Rect;
}

const ACRO_FORM = PDFName.of('AcroForm');
const ANNOTS = PDFName.of('Annots');
/** Print and Locked. */
const WIDGET_FLAGS = 132;
/** Signatures exist, and changes must be appended. */
const SIG_FLAGS = 3;

const signatureFields = (doc: PDFDocument) =>
  formFields(doc).filter(({ type, terminal }) => type === 'Sig' && terminal);

/** Some programs write an empty text into a field that nobody has signed. Copies of signed ones may only be read. */
const isFree = (doc: PDFDocument, { dict }: FormField) =>
  !resolveDict(doc, dict.get(PDFName.of('V'))) && !hasFlag(dict, 'readOnly');

export function listUnsignedSignatureFields(doc: PDFDocument): UnsignedSignatureField[] {
  return signatureFields(doc)
    .filter((field) => isFree(doc, field))
    .map((field) => ({ name: field.name, page: fieldPageNumber(doc, field) }));
}

/** As the rendering engine names them. */
export function unsignedWidgetIds(doc: PDFDocument): Set<string> {
  const refs = signatureFields(doc)
    .filter((field) => isFree(doc, field))
    .flatMap(({ widgets }) => widgets.flatMap(({ ref }) => ref ?? []));
  return new Set(refs.map(engineId));
}

export function findUnsignedField(doc: PDFDocument, name: string): FormField {
  const named = signatureFields(doc).filter((field) => field.name === name);
  if (named.length === 0) throw new SigningError(`Das Signaturfeld „${readableFieldName(name)}“ fehlt.`);
  const field = named.find((candidate) => isFree(doc, candidate));
  if (!field) throw new SigningError(`Das Feld „${readableFieldName(name)}“ ist bereits signiert.`);
  return field;
}

/**
 * What the signature has to say of the fields that its own field locks; undefined when it locks none. Other programs
 * look for the lock there, and would else take a changed amount for one that may still be filled in.
 */
export function lockReferences(doc: PDFDocument, { dict }: FormField): PDFObject | undefined {
  const lock = resolveDict(doc, dict.get(PDFName.of('Lock')));
  const action = resolveObject(doc, lock?.get(PDFName.of('Action')));
  if (!lock || !(action instanceof PDFName)) return undefined;
  const names = resolveItems(doc, lock.get(PDFName.of('Fields'))).flatMap((name) => resolveObject(doc, name) ?? []);
  return doc.context.obj([
    {
      Type: 'SigRef',
      TransformMethod: 'FieldMDP',
      TransformParams: {
        Type: 'TransformParams',
        V: PDFName.of('1.2'),
        Action: action,
        ...(action !== PDFName.of('All') && { Fields: names }),
      },
      Data: doc.context.trailerInfo.Root,
    },
  ]);
}

function findFreeFieldName(doc: PDFDocument): string {
  const taken = new Set(formFields(doc).map(({ name }) => name));
  let number = 1;
  while (taken.has(`Signatur${number}`)) number++;
  return `Signatur${number}`;
}

/** The form, made when there is none, marked as signed. */
export function signedForm(doc: PDFDocument): PDFDict {
  const { catalog, context } = doc;
  let form = resolveDict(doc, catalog.get(ACRO_FORM));
  if (!form) {
    form = context.obj({ Fields: [] });
    catalog.set(ACRO_FORM, context.register(form));
  }
  form.set(PDFName.of('SigFlags'), context.obj(SIG_FLAGS));
  return form;
}

/** A list that others use too is copied first: the widget belongs on one page only, and once. */
function addToList(doc: PDFDocument, owner: PDFDict, key: PDFName, item: PDFRef): void {
  const value = owner.get(key);
  const list = resolveObject(doc, value);
  const isShared = doc.getPages().some(({ node }) => node !== owner && node.get(ANNOTS) === value);
  if (list instanceof PDFArray && !isShared) list.push(item);
  else owner.set(key, doc.context.obj([...resolveItems(doc, value), item]));
}

/** Gives the new dictionary, which is field and widget in one. */
export function addSignatureField(doc: PDFDocument, form: PDFDict, page: PDFPage, rect: Rect, value: PDFRef): PDFDict {
  const widget = doc.context.obj({
    FT: 'Sig',
    T: pdfText(findFreeFieldName(doc)),
    TU: pdfText('Digitale Unterschrift'),
    Type: 'Annot',
    Subtype: 'Widget',
    Rect: rect,
    F: WIDGET_FLAGS,
    P: page.ref,
    V: value,
  });
  const ref = doc.context.register(widget);
  addToList(doc, form, PDFName.of('Fields'), ref);
  // Not the library's own way, which would also wrap the page's content: validators take that for a change of it.
  addToList(doc, page.node, ANNOTS, ref);
  return widget;
}
