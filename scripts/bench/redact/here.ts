/*
 * Runs the program's own redaction over the same marked bytes each time, with the metadata option
 * on.
 */
import { redactBytes } from '../../../src/protection/redaction/redact-bytes.ts';
import { markedDocument } from './document.ts';

export async function prepare() {
  const bytes = await markedDocument();
  return () => redactBytes(bytes, { metadata: true });
}
