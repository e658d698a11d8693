/*
 * Runs the bare text reading twice side by side after one preparation.
 */
import { prepare as prepareReading } from '../search-text/bare.ts';

export async function prepare() {
  const readText = await prepareReading();
  return () => Promise.all([readText(), readText()]);
}
