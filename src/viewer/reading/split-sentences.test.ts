/*
 * Checks `splitSentences` against German samples: where a point, colon or question mark ends a
 * sentence, and how dot leaders, boxes to tick and lines to fill in are turned into something that
 * can be read aloud.
 */
import { expect, test } from 'vitest';
import { splitSentences } from './split-sentences.ts';

// In the "Frist" row, "12." stays open because a month follows and "Okt." because it is an
// abbreviation; "2026." is neither, so the sentence ends there.
test.each([
  ['Er kam. Sie ging.', ['Er kam.', 'Sie ging.']],
  ['Wer? Ich. „Gut!“ Danke …', ['Wer?', 'Ich.', '„Gut!“', 'Danke …']],
  ['Am 3. März kommt er.', ['Am 3. März kommt er.']],
  ['Frist: 12. Okt. 2026. Danach nicht.', ['Frist:', '12. Okt. 2026.', 'Danach nicht.']],
  [
    'Seit dem 4. Quartal läuft es. Er war 4. Danach kam sie.',
    ['Seit dem 4. Quartal läuft es.', 'Er war 4.', 'Danach kam sie.'],
  ],
  ['Siehe S. 4 und Nr. 7.', ['Siehe S. 4 und Nr. 7.']],
  ['Siehe Nr. 7. Danach Abs. 2.', ['Siehe Nr. 7.', 'Danach Abs. 2.']],
  ['Das kostet ca. 5 Euro, z. B. Porto.', ['Das kostet ca. 5 Euro, z. B. Porto.']],
  ['Porto z.B. Päckchen (z. B. Bücher)', ['Porto z.B. Päckchen (z. B. Bücher)']],
  ['Rechnungs-Nr. 7 (vgl. Abs. 2), Gartenstr. 5', ['Rechnungs-Nr. 7 (vgl. Abs. 2), Gartenstr. 5']],
  ['1.2 Miete . . . . . . . 7', ['1.2 Miete, 7']],
  ['Haustiere: ☒ Ja ☐ nein', ['Haustiere:', 'Ja: angekreuzt, nein: nicht angekreuzt']],
  ['Dauerauftrag ☒', ['Dauerauftrag angekreuzt']],
  ['Name: ________ Datum: ____', ['Name:', 'Datum:']],
  ['kein Ende. klein weiter', ['kein Ende. klein weiter']],
  ['  ', []],
])('%s', (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});
