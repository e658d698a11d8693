/** The rows of a drawn XFA form: groups that its scripts count, add and take out. */

import { groupAround, namedChildren, resolveXfaReference, type XfaNode } from './drawn-form.ts';
import { groupOfRows, type Path } from './parse-script.ts';
import type { XfaRepeats } from './template-scripts.ts';

export interface XfaRows {
  /** Around the rows. There may be none yet. */
  group: XfaNode;
  name: string;
  rows: XfaNode[];
  repeats: XfaRepeats;
}

export type RepeatedGroups = Map<string, XfaRepeats>;

const pathIn = (group: XfaNode, name: string) => [group.path, name].filter(Boolean).join('.');

const rowsIn = (group: XfaNode | undefined, name: string, repeated: RepeatedGroups): XfaRows | undefined => {
  const repeats = group && repeated.get(pathIn(group, name));
  return repeats && { group, name, rows: namedChildren(group, name), repeats };
};

/** `path` as a script names them from its `node`. */
export function findRows(node: XfaNode, path: Path, repeated: RepeatedGroups): XfaRows | undefined {
  const { name } = path.at(-1)!;
  if (name === '$' || name === 'parent') {
    const [row] = resolveXfaReference(node, path);
    return row && rowsIn(groupAround(row), row.name, repeated);
  }
  const outer = path.slice(0, -1);
  if (outer.length > 0) {
    const groups = resolveXfaReference(node, outer);
    return groups.map((group) => rowsIn(group, name, repeated)).find((rows) => !!rows);
  }
  let scope: XfaNode | undefined = node;
  while (scope && !repeated.has(pathIn(scope, name))) scope = scope.parent;
  return rowsIn(scope, name, repeated);
}

/** What scripts ask about rows: "this.parent.index" and "_Zeile.count". */
export function rowProperty(node: XfaNode, path: Path, repeated: RepeatedGroups): number | undefined {
  const owner = path.slice(0, -1);
  const property = owner.length > 0 && path.at(-1)!.name;
  if (property === 'index') {
    const [row] = resolveXfaReference(node, owner);
    const group = row && groupAround(row);
    return group && namedChildren(group, row.name).indexOf(row);
  }
  const rows = property === 'count' && groupOfRows(owner);
  return rows ? findRows(node, rows, repeated)?.rows.length : undefined;
}
