/** What conversion changed or left out, said once about all files that were opened together and not for each. */

import { listWithMore } from '../../formats/list-text.ts';
import { MOST_NOTICES, notify } from '../../ui/notify.ts';

export interface ConvertedFile {
  name: string;
  /** As people call it: "Word". */
  format: string;
  /** What the PDF lacks, or shows beyond what was to be printed. */
  missing?: string;
}

export function tellConversions(files: readonly ConvertedFile[]): void {
  for (const format of new Set(files.map((file) => file.format))) {
    notify.info(
      `Aus ${format} umgewandelt: Text, Überschriften, Listen, Tabellen und Bilder mit Tags, das Layout vereinfacht.`,
    );
  }
  const incomplete = files.filter(({ missing }) => missing);
  if (incomplete.length === 0) return;
  const sentences = incomplete.slice(0, MOST_NOTICES).map(({ missing }) => missing);
  const rest = incomplete.slice(MOST_NOTICES).map(({ name }) => name);
  if (rest.length > 0) sentences.push(`Auch bei diesen Dateien weicht das PDF ab: ${listWithMore(rest, 20)}.`);
  notify.lasting(sentences.join(' '));
}
