/*
 * Recognises the scanned letters with the program's own code and lays the words found over the
 * pages as text. Each run has its own Recognizer.
 */
import { Recognizer } from '../../../src/ocr/recognizer.ts';
import { addOcrTextLayers } from '../../../src/ocr/text-layer.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { scannedLetters } from './document.ts';

export async function prepare() {
  const bytes = await scannedLetters();
  return async () => {
    const recognizer = new Recognizer(['deu']);
    const results = await recognizer.recognize(bytes);
    recognizer.terminate();
    // Ten pages of twelve lines with ten words each make about 1200.
    if (results.flatMap(({ words }) => words).length < 1000) throw new Error('words are missing');
    return modifyPdf(bytes, (doc) => addOcrTextLayers(doc, results));
  };
}
