/*
 * Checks the titles, file names and labels built for earlier states, for undo entries and for
 * saved versions. Both lists go in oldest first and must come out newest first. The expected texts
 * are German and depend on the fixed time below.
 */
import { expect, test } from 'vitest';
import { savedVersions, sessionVersions } from './version-entries.ts';

/**
 * Local time, 1 March 2026 at 14:05:09 (months count from 0), so the expected texts hold in
 * whatever time zone the test runs.
 */
const AT = new Date(2026, 2, 1, 14, 5, 9).getTime();
const bytes = new Uint8Array(2048);

test('states of the session are named after the step that followed, newest first', () => {
  const [newest, oldest] = sessionVersions('Vertrag.pdf', [
    { bytes, label: 'Seite drehen', at: AT },
    { bytes, label: 'Text bearbeiten', at: AT + 1000 },
  ]);
  expect(newest.title).toBe('Vor „Text bearbeiten“');
  expect(oldest).toMatchObject({
    title: 'Vor „Seite drehen“',
    detail: '14:05:09, 2 KB',
    fileName: 'Vertrag (Fassung 14:05:09).pdf',
    restoreLabel: 'Fassung 14:05:09 wiederhergestellt',
  });
});

test('saved versions carry date and time, with dots alone in the file name', () => {
  expect(savedVersions('Vertrag.pdf', [{ bytes, at: AT }])).toMatchObject([
    {
      title: 'Gespeichert am 01.03.2026, 14:05',
      detail: '2 KB',
      what: 'vom 01.03.2026, 14:05',
      fileName: 'Vertrag (gespeichert 01.03.2026, 14.05).pdf',
      restoreLabel: 'Gespeicherte Fassung vom 01.03.2026, 14:05 wiederhergestellt',
    },
  ]);
});

test('versions saved in the same minute are told apart by their seconds', () => {
  // These are 14:05:09, 14:05:29 and 14:06:09. Two share the minute 14:05 and get seconds; 14:06
  // occurs once and stays short.
  const versions = [AT, AT + 20_000, AT + 60_000].map((at) => ({ bytes, at }));
  expect(savedVersions('Vertrag.pdf', versions).map(({ what }) => what)).toEqual([
    'vom 01.03.2026, 14:06',
    'vom 01.03.2026, 14:05:29',
    'vom 01.03.2026, 14:05:09',
  ]);
});
