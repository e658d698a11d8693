/*
 * Compresses scanned letters with the program's code. The files are made apart from the run, so
 * the other program can be given the same bytes.
 */
import { compressDocument } from '../../../src/pages/compress/compress-document.ts';
import { COMPRESSION_LEVELS } from '../../../src/pages/compress/compression-levels.ts';
import { resampleImage } from '../../../src/pages/compress/resample-image.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { scannedLetters } from '../recognise/document.ts';
import type { PeerWork } from './peer-work.ts';

/**
 * Looked up by id, so the order of the levels doesn't matter, but renaming this one would leave
 * undefined.
 */
const BALANCED = COMPRESSION_LEVELS.find(({ id }) => id === 'balanced')!;

export const compressScans: PeerWork = {
  files: async () => [await scannedLetters(300)],
  run: ([bytes]) => modifyPdf(bytes, (doc) => compressDocument(doc, BALANCED, resampleImage)),
};
