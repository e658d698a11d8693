/** How hard a document is compressed. */

export interface CompressionLevel {
  /** The resolution that photos are brought down to; without one they stay as they are. */
  dpi?: number;
  /** Of the new JPEGs, from 0 to 1. */
  quality: number;
}

export const COMPRESSION_LEVELS = [
  { id: 'lossless', label: 'Verlustfrei', hint: 'Räumt auf und packt neu. Nichts an Bildern ändert sich.', quality: 1 },
  {
    id: 'balanced',
    label: 'Ausgewogen',
    hint: 'Bilder auf 150 dpi. Gut für Bildschirm und Büro-Druck.',
    dpi: 150,
    quality: 0.78,
  },
  {
    id: 'strong',
    label: 'Möglichst klein',
    hint: 'Bilder auf 96 dpi. Für E-Mail und Upload-Grenzen.',
    dpi: 96,
    quality: 0.62,
  },
] as const;

/** Those of the actions. */
export const BATCH_COMPRESSION_LEVELS = {
  balanced: { dpi: 150, quality: 0.8 },
  small: { dpi: 110, quality: 0.7 },
} satisfies Record<string, CompressionLevel>;
