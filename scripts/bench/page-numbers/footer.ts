/** The footer that both sides write. */

export const FOOTER = {
  header: { left: '', center: '', right: '' },
  footer: { left: '', center: 'Seite {seite} von {seiten}', right: '' },
  size: 9,
  margin: 28,
  color: [0, 0, 0],
  startNumber: 1,
} as const;
