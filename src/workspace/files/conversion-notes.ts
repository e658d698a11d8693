/** What conversion changed or left out, said once about all files that were opened together and not for each. */

import { listWithMore } from '../../formats/list-text.ts';
import { MOST_NOTICES, notify } from '../../ui/notify.ts';

export class ConversionNotes {
  private readonly formats = new Set<string>();
  private readonly gaps: { name: string; sentence: string }[] = [];

  add(name: string, format: string, missing: string | undefined): void {
    if (!this.formats.has(format)) {
      notify.info(
        `Aus ${format} umgewandelt: Text, Überschriften, Listen, Tabellen und Bilder mit Tags, das Layout vereinfacht.`,
      );
    }
    this.formats.add(format);
    if (missing) this.gaps.push({ name, sentence: missing });
  }

  tellGaps(): void {
    if (this.gaps.length === 0) return;
    const rest = this.gaps.slice(MOST_NOTICES).map(({ name }) => name);
    const sentences = this.gaps.slice(0, MOST_NOTICES).map(({ sentence }) => sentence);
    if (rest.length > 0) sentences.push(`Auch aus diesen Dateien fehlt etwas: ${listWithMore(rest, 20)}.`);
    notify.lasting(sentences.join(' '));
  }
}
