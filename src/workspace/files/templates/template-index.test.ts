/*
 * Hands already parsed values to parseTemplateIndex and compares the cleaned catalogue or the
 * German message it throws. Nothing is fetched here, so the rules for names, kinds and titles are
 * tested without a server.
 */
import { expect, test } from 'vitest';
import { parseTemplateIndex } from './template-index.ts';

test('a catalogue keeps its order, trims its texts and takes entries without a kind as documents', () => {
  const index = parseTemplateIndex({
    name: ' Stadtwerke ',
    vorlagen: [
      { titel: ' Urlaub ', datei: 'Urlaub.PDF', art: 'formular', beschreibung: ' ' },
      { titel: 'Protokoll', datei: 'protokoll.pdf', art: null, beschreibung: 'Für Sitzungen' },
    ],
  });
  expect(index).toEqual({
    name: 'Stadtwerke',
    vorlagen: [
      { titel: 'Urlaub', datei: 'Urlaub.PDF', art: 'formular' },
      { titel: 'Protokoll', datei: 'protokoll.pdf', art: 'dokument', beschreibung: 'Für Sitzungen' },
    ],
  });
});

const FILE_RULE = 'Vorlage 2 („Brief“): „datei“ muss ein PDF im Ordner vorlagen sein, ohne Pfad.';

test.each([
  [null, 'vorlagen.json ist kein JSON-Objekt.'],
  [[], 'In vorlagen.json fehlt die Liste „vorlagen“.'],
  [{ titel: ' ' }, 'Vorlage 2: Der Titel fehlt.'],
  [{ titel: 'Brief', datei: '../geheim.pdf' }, FILE_RULE],
  [{ titel: 'Brief', datei: '..\\geheim.pdf' }, FILE_RULE],
  [{ titel: 'Brief', datei: '.pdf' }, FILE_RULE],
  [
    { titel: 'Brief', datei: 'a.pdf', art: 'Formular' },
    'Vorlage 2 („Brief“): „art“ muss briefpapier, formular oder dokument sein.',
  ],
])('%j is refused: %s', (value, message) => {
  // Null and the empty array stand for the whole catalogue, the other values for its second entry
  // behind a good one. Positions count from 1, hence "Vorlage 2" in the messages. An array is an
  // object too, so it passes the first check and fails on the missing list.
  const isEntry = value !== null && !Array.isArray(value);
  const catalogue = isEntry ? { vorlagen: [{ titel: 'Gut', datei: 'gut.pdf' }, value] } : value;
  expect(() => parseTemplateIndex(catalogue)).toThrow(message);
});
