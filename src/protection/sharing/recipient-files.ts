/** The copies for a list of recipients as one file to download. */

import { recipientCopies } from '../../editing/marks/recipient-copies.ts';
import { safeFileName, stripExtension } from '../../formats/file-names.ts';
import { writeZip, ZIP_TYPE } from '../../formats/zip.ts';

/** One for each line; a line that is there twice counts once. */
export function readRecipients(text: string): string[] {
  return [...new Set(text.split('\n').map((line) => line.trim()))].filter(Boolean);
}

/** A PDF for one recipient, else a ZIP in which every copy has a name of its own. */
export async function recipientFile(
  { name, bytes, password }: { name: string; bytes: Uint8Array; password?: string },
  recipients: readonly string[],
  template: string,
  onProgress?: (done: number, total: number) => void,
): Promise<{ name: string; bytes: Uint8Array; type?: string }> {
  const base = stripExtension(name);
  const copies = await recipientCopies(bytes, recipients, template, { password, onProgress });
  const files = copies.map((copy) => ({ name: `${base} – ${safeFileName(copy.name)}.pdf`, bytes: copy.bytes }));
  if (files.length === 1) return files[0];
  return { name: `${base} (Ausfertigungen).zip`, bytes: writeZip(files), type: ZIP_TYPE };
}
