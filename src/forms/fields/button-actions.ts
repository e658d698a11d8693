/** What a push button does: as the file stores it, in words, and as it is typed into the dialog. */

import { type PDFDict, type PDFDocument, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { dictAt, entryAt, hasName, itemsOf, nameAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, escapePdfString } from '../../pdf/pdf-strings.ts';
import { EMAIL_PATTERN } from '../rules/field-rules.ts';
import type { FormField } from './form-fields.ts';

/**
 * The kind decides which other entries exist. The same shape is built from the dialog's input,
 * written into the file and read back from it.
 */
export type FieldAction =
  | { kind: 'url'; url: string }
  /** `page` counts from 0. */
  | { kind: 'page'; page: number }
  | { kind: 'reset' }
  | { kind: 'print' }
  | { kind: 'email'; to: string };

const MAILTO = 'mailto:';
/** Empty fields too, as XFDF. */
const SUBMIT_FLAGS = 34;

/** Addresses in a PDF are ASCII. */
const addressString = (address: string) => PDFString.of(escapePdfString(address.replace(/[^ -~]+/g, encodeURI)));

/**
 * In context.obj a plain string becomes a PDF name, which suits S and N; addresses have to be
 * strings and therefore go through addressString.
 */
export function buildFieldAction(doc: PDFDocument, action: FieldAction): PDFDict {
  const { context } = doc;
  switch (action.kind) {
    case 'url':
      return context.obj({ S: 'URI', URI: addressString(action.url) });
    case 'page':
      // The target is the page's reference, not its number, so it still fits when pages are moved.
      // getPage throws for a page that doesn't exist.
      return context.obj({ S: 'GoTo', D: [doc.getPage(action.page).ref, 'Fit'] });
    case 'reset':
      return context.obj({ S: 'ResetForm' });
    case 'print':
      return context.obj({ S: 'Named', N: 'Print' });
    case 'email':
      return context.obj({
        S: 'SubmitForm',
        F: { FS: 'URL', F: addressString(MAILTO + action.to) },
        Flags: SUBMIT_FLAGS,
      });
  }
}

/** Null for everything that a button made here can't do. */
export function readFieldAction(doc: PDFDocument, { dict, widgets }: FormField): FieldAction | null {
  // The action of the first widget wins over one on the field itself.
  const action = dictAt(widgets[0], 'A') ?? dictAt(dict, 'A');
  switch (nameAt(action, 'S')) {
    case 'URI':
      return { kind: 'url', url: decodePdfText(entryAt(action, 'URI')) };
    case 'ResetForm':
      return { kind: 'reset' };
    case 'Named':
      return hasName(action, 'N', 'Print') ? { kind: 'print' } : null;
    case 'GoTo': {
      const [target] = itemsOf(entryAt(action, 'D'));
      // A target is either a page number counted from 0 or the page object itself, which is looked
      // up among the pages. One that isn't found gives -1 and thus null.
      const page =
        target instanceof PDFNumber ? target.asNumber() : doc.getPages().findIndex(({ node }) => node === target);
      return page >= 0 ? { kind: 'page', page } : null;
    }
    case 'SubmitForm': {
      // The address is either a string directly in F or the F of a file specification there.
      // Falling back to the action itself lets one lookup serve both.
      const address = decodePdfText(entryAt(dictAt(action, 'F') ?? action, 'F'));
      // Forms sent anywhere but to a mail address count as unknown.
      return address.startsWith(MAILTO) ? { kind: 'email', to: address.slice(MAILTO.length) } : null;
    }
    default:
      return null;
  }
}

export function describeAction(action: FieldAction | null): string {
  switch (action?.kind) {
    case 'url':
      return `Öffnet ${action.url}`;
    case 'page':
      // Stored pages count from 0, people count from 1: page 2 reads "Seite 3".
      return `Springt zu Seite ${action.page + 1}`;
    case 'reset':
      return 'Setzt das Formular zurück';
    case 'print':
      return 'Druckt das Dokument';
    case 'email':
      return `Sendet die Daten an ${action.to}`;
    default:
      return 'Ohne bekannte Aktion';
  }
}

/** The action, or the sentence that says what is missing. */
export function actionFromInput(kind: FieldAction['kind'], input: string, pageCount: number): FieldAction | string {
  const text = input.trim();
  if (kind === 'url') {
    if (/^(https?:\/\/|mailto:)/i.test(text)) return { kind, url: text };
    // Without a scheme, two parts joined by a point are enough and a path may follow, as only the
    // start is checked. A single word gets the sentence instead.
    return /^[\p{L}\d_-]+(\.[\p{L}\d_-]+)+/u.test(text) ? { kind, url: `https://${text}` } : 'Gib eine Webadresse an.';
  }
  if (kind === 'page') {
    // Anything but digits, such as "-1" or "2.5", becomes 0 and so fails the range check below.
    const pageNumber = /^\d+$/.test(text) ? Number(text) : 0;
    const exists = pageNumber >= 1 && pageNumber <= pageCount;
    return exists ? { kind, page: pageNumber - 1 } : `Gib eine Seite von 1 bis ${pageCount} an.`;
  }
  if (kind === 'email') return EMAIL_PATTERN.test(text) ? { kind, to: text } : 'Gib eine E-Mail-Adresse an.';
  // Reset and print are left, which need no input.
  return { kind };
}
