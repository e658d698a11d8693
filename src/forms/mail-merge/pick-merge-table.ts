/** Asks for the table of a mail merge. */

import { listWithMore } from '../../formats/list-text.ts';
import { notify } from '../../ui/notify.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { headerIndex } from './merge-columns.ts';
import { countDataRows, MergeTableError, readMergeTable } from './merge-table.ts';

export interface MergeTable {
  /** Of its file. */
  name: string;
  header: string[];
  /** At least one. */
  rows: string[][];
  /** What the rows above the header begin with. */
  titles: string[];
  /** What the rows at the end are called that only add up the others, and are left out. */
  totals: string[];
  /** How many rows a filter or the person hides in the table. */
  hidden: number;
  /** The names of further sheets with lists, which are not read. */
  otherSheets: string[];
}

const firstTexts = (rows: readonly string[][]) => rows.map((row) => row.find(Boolean)!);

/** For a form with these fields. Nothing when none was chosen, or when the person was told why it can't be read. */
export async function pickMergeTable(fields: readonly FieldInfo[]): Promise<MergeTable | undefined> {
  const [picked] = await pickFiles({ multiple: false, kinds: ['table'] });
  if (!picked) return undefined;
  const { name } = picked.file;
  try {
    const empty: string[] = [];
    const otherSheets: string[] = [];
    let hidden = 0;
    const all = readMergeTable(await readFileBytes(picked.file), {
      onEmpty: (cell) => empty.push(cell),
      onHidden: () => hidden++,
      onOtherSheet: (sheet) => otherSheets.push(sheet),
    });
    if (empty.length > 0) {
      const cells = listWithMore(empty);
      notify.lasting(
        `Leer bleiben Formeln ohne gespeichertes Ergebnis: ${cells}. Öffne ${name} in Excel oder LibreOffice und speichere die Tabelle dort neu.`,
      );
    }
    const above = headerIndex(fields, all);
    const [header, ...rows] = all.slice(above);
    const count = countDataRows(rows);
    const titles = firstTexts(all.slice(0, above));
    const totals = firstTexts(rows.slice(count));
    return { name, header, rows: rows.slice(0, count), titles, totals, hidden, otherSheets };
  } catch (error) {
    const unreadable = `${name} ist keine lesbare Tabelle. Erwartet wird CSV oder Excel (.xlsx).`;
    notify.error(error instanceof MergeTableError ? error.message : unreadable);
    return undefined;
  }
}
