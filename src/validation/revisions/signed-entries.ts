/** Tells which fields of a form were filled in, and which were locked, when it was signed. */

import { type PDFDict, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import type { ObjectView } from './revision.ts';
import { dictOf, itemsOf, nameAt } from './view-entries.ts';

/** What stands in a field before anybody fills it in: "Bitte wählen", "TT.MM.JJJJ", "0,00 €". */
const PLACEHOLDER = /^(bitte\b.*|tt\.?\s?mm.*|[\s\p{P}0€]*(eur)?)$/isu;
/** Of an amount, a date or an account. */
const FIGURE = /[1-9]/;

/** Preset words ask for an entry when they say so, or are nothing but labels: "Vor- und Nachname", "Hier eintragen". */
const REQUEST =
  /^(hier|klick|ihre?|deine?|z\.\s?b|enter|click|your|please)\b|\b(ein|aus|an)(zu)?(geben|tragen|füllen|wählen)\b/iu;
const LABELS =
  'vor nach name vorname nachname familienname firma anrede titel straße strasse hausnummer nr plz postleitzahl ort wohnort stadt land anschrift adresse email e mail telefon telefonnummer handy fax datum geburtsdatum geburtsort unterschrift betrag iban bic bank text beschreibung bemerkung bemerkungen nachricht und oder der des'.split(
    ' ',
  );

function asksForEntry(text: string, field?: string): boolean {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? [];
  return REQUEST.test(text) || text === field || words.every((word) => LABELS.includes(word));
}

/** Whether text beneath a field only says what to enter there. */
export function isHint(text: string): boolean {
  return PLACEHOLDER.test(text) || /:$/.test(text) || /^\([^()]*\)$/.test(text) || asksForEntry(text);
}

/** Besides those, below the lines of a contract. */
const PARTIES =
  'vermieter vermieterin mieter mieterin käufer käuferin verkäufer verkäuferin auftraggeber auftraggeberin auftragnehmer auftragnehmerin arbeitgeber arbeitgeberin arbeitnehmer arbeitnehmerin kunde kundin zeuge zeugin antragsteller antragstellerin erziehungsberechtigte erziehungsberechtigter stempel digital digitale signatur in des die den geschäftsführer geschäftsführerin inhaber inhaberin prokurist prokuristin vorstand vertreter vertreterin unterzeichner unterzeichnerin patient patientin bürge bürgin ehegatte ehegattin'.split(
    ' ',
  );

/** Whether text only says who signs there: "Ort, Datum, Unterschrift Mieter". `names` are the signer's, in small letters. */
export function isSigningLabel(text: string, names: readonly string[] = []): boolean {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? [];
  return !/\d/.test(text) && words.every((word) => [LABELS, PARTIES, names].some((known) => known.includes(word)));
}

/** Whether this value of a field counts as filled in. The form itself writes its sums. */
export function isEntered(view: ObjectView, field: PDFDict, value: PDFObject | undefined): boolean {
  const textAt = (key: string) => decodePdfText(view.resolve(field.get(PDFName.of(key))));
  const held = view.resolve(value);
  const text = held instanceof PDFName ? held.decodeText().replace(/^Off$/, '') : decodePdfText(held);
  // What the form presets in a text field, such as the rent, is what was signed. Of a choice it is only a proposal.
  const isText = !(held instanceof PDFName) && !field.has(PDFName.of('Opt'));
  const isProposal = !isText || (!FIGURE.test(text) && asksForEntry(text, textAt('T')));
  const isPreset = isProposal && text === textAt('DV');
  const isSum = dictOf(view, field.get(PDFName.of('AA')))?.has(PDFName.of('C'));
  return !PLACEHOLDER.test(text) && !isPreset && !isSum;
}

/** The names that a signature locks. A name stands for the fields below it, too. */
export function lockOf(view: ObjectView, signature: PDFDict): (field: string) => boolean {
  const references = itemsOf(view, dictOf(view, signature.get(PDFName.of('V')))?.get(PDFName.of('Reference')));
  const rules = references
    .flatMap((item) => dictOf(view, item) ?? [])
    .filter((reference) => nameAt(view, reference, 'TransformMethod') === 'FieldMDP')
    .map((reference) => reference.get(PDFName.of('TransformParams')));
  const locks = [signature.get(PDFName.of('Lock')), ...rules].flatMap((rule) => {
    const lock = dictOf(view, rule);
    if (!lock) return [];
    const names = itemsOf(view, lock.get(PDFName.of('Fields'))).map((name) => decodePdfText(view.resolve(name)));
    return [{ action: nameAt(view, lock, 'Action'), names }];
  });
  return (field) =>
    locks.some(({ action, names }) => {
      const isListed = names.some((name) => field === name || field.startsWith(`${name}.`));
      return action === 'All' || (action === 'Exclude' ? !isListed : isListed);
    });
}
