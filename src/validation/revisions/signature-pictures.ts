/**
 * Tells what else the picture of a signature says than who signed, when and why. It is free to say anything, and without
 * a name people take it for a part of the contract.
 */

import { type PDFDict, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { parseSignedData } from '../containers/signed-data.ts';
import type { PlacedGlyph } from './annotation-glyphs.ts';
import { readWords, type Word, wordsOf } from './signed-letters.ts';

const ABOUT_SIGNING =
  /signier|signatur|signed|unterschr|unterzeich|siegel|zertifi|certif|zeitstempel|time.?stamp|\bgez\.|eidas|prüfinformation/i;
/** What people sign as: "geprüft und genehmigt", "im Auftrag". */
const CONSENT =
  /^(geprüft|genehmigt|bestätigt|freigegeben|anerkannt|akzeptiert|gesehen|gelesen|einverstanden|zugestimmt|erstellt|sachlich|rechnerisch|fachlich|richtig|vertreten|durch|handelnd|auftrag|vollmacht|vertretung)$/i;
const FIGURE =
  /\d\s?(€|%|\$|(eur|euro|usd|chf|mio|mrd|tsd|tage?n?|wochen?|monate?n?|jahre?n?|stück|kg|m²|qm)(?!\p{L}))|(€|\$|(?<!\p{L})(eur|usd|chf))\s?\d/iu;
const STATING =
  /^(nicht|nie|niemals|ohne|keine?[nmrs]?|statt|sondern|ist|sind|wird|werden|hat|haben|muss|müssen|soll|sollen|darf|dürfen|kann|können|gelten|haften|zahlen|zuzüglich|zzgl\.?|abzüglich|inklusive|inkl\.?|exklusive|kostenlos|gratis|unentgeltlich|ausgeschlossen|entfallen|zahlbar|fällig|gestundet|erlassen|hinfällig|nachlass|rabatt|skonto|is|are|not|shall|must|will|pays)$/u;
/** Most verbs about what somebody does: "haftet", "zahlt", "beträgt". */
const VERB = /^(?!(selbst|sonst|erst|zuletzt|laut|samt|mit|seit|amt|document)$)\p{Ll}{2,}t$/u;

const isAboutSigning = (text: string) => ABOUT_SIGNING.test(text) && !FIGURE.test(text);

/** Of the largest letters. Nobody notices a smaller name beneath a statement. */
const SMALLEST_NAME = 0.5;

const partsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
const bareWord = (word: string) => word.replace(/^[^\p{L}]+|[^\p{L}.]+$|(?<=\p{L}{3})\.$/gu, '');

/** Of other fields the value is no dictionary. */
export const signatureOf = (widget: PDFDict) => dictAt(widget, 'V') ?? dictAt(dictAt(widget, 'Parent'), 'V');

/** In small letters, as the certificate gives them. */
export function signerNames(widget: PDFDict): string[] {
  const container = entryAt(signatureOf(widget), 'Contents');
  if (!(container instanceof PDFHexString || container instanceof PDFString)) return [];
  try {
    const { CN, O, OU } = parseSignedData(container.asBytes()).signer?.subject ?? {};
    return partsOf([CN, O, OU].filter(Boolean).join(' ')).filter((part) => part.length > 2);
  } catch {
    return [];
  }
}

export interface Line {
  text: string;
  words: string[];
  /** Of its letters, in points. */
  height: number;
}

export const lineOfWords = (text: string, height: number): Line => ({
  text,
  words: text.split(' ').map(bareWord),
  height,
});

function linesOf(letters: readonly PlacedGlyph[]): Line[] {
  const lines: Word[][] = [];
  for (const word of wordsOf(letters)) {
    if (word.isLed) lines.at(-1)!.push(word);
    else lines.push([word]);
  }
  return lines.map((words) => {
    const text = readWords(words);
    const heights = words.flatMap(({ glyphs }) => glyphs.map(({ matrix: [, , c, d] }) => Math.hypot(c, d)));
    return lineOfWords(
      text,
      heights.reduce((a, b) => Math.max(a, b), 0),
    );
  });
}

interface Statement {
  text: string;
  /** Nothing in the picture says that somebody has signed. */
  readsAsContract: boolean;
}

/**
 * Undefined for the usual: names, offices, addresses, dates, and the reason that the signature itself gives. `pictured`
 * are lines that were read in its pixels; with any, only these are judged, and the letters may still tell who signed.
 */
export function statementIn(
  widget: PDFDict,
  letters: readonly PlacedGlyph[],
  pictured: readonly Line[] = [],
): Statement | undefined {
  const value = signatureOf(widget);
  const written = linesOf(letters.filter(({ isCut }) => !isCut));
  const judged = pictured.length > 0 ? pictured : written;
  const lines = [...written, ...pictured];
  if (!value || lines.length === 0) return undefined;
  // Read in pixels, half a name or a slogan looks like a verb.
  const isVerb = (word: string) => pictured.length === 0 && VERB.test(word);
  const states = ({ text, words }: Line) =>
    FIGURE.test(text) ||
    words.some((word) => !CONSENT.test(word) && (STATING.test(word.toLowerCase()) || isVerb(word)));
  const names = signerNames(widget);
  const largest = Math.max(...lines.map(({ height }) => height));
  const isSignature = lines.some((line) => {
    const isNamed = partsOf(line.text).some((part) => names.includes(part));
    const isTold = isAboutSigning(line.text) || (isNamed && !states(line));
    return isTold && line.height >= SMALLEST_NAME * largest;
  });
  const given: string[] = isSignature
    ? partsOf(['Reason', 'Location', 'ContactInfo'].map((key) => decodePdfText(entryAt(value, key)) ?? '').join(' '))
    : [];
  const stating = judged.filter((line) => {
    const isGiven = partsOf(line.text).filter((part) => !given.includes(part)).length <= 1 && given.length > 0;
    return states(line) && !isGiven && !isAboutSigning(line.text);
  });
  if (stating.length === 0) return undefined;
  return { text: judged.map(({ text }) => text).join(' '), readsAsContract: !isSignature };
}
