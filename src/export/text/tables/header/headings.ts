/** The texts of a header: those of several columns that stand close are parted, and the lines of one are put together. */

import { median } from '../../../../formats/arithmetic.ts';
import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import type { Barriers } from '../../../../pdf/text/tables/rulings.ts';
import { withinWord } from '../cells/broken-words.ts';
import { YEAR } from '../cells/numeric-text.ts';
import { type Atom, widestBlankBehind } from '../cells/row-atoms.ts';
import { isDivided, OPEN_END, type TableLine, WIDEST_PITCH } from '../rows/table-rows.ts';
import { areNumberedNames, type Column, cutAtColumns, isAligned, middleOf } from '../table-columns.ts';
import { areAligned, columnsOfUnits, columnsOver, type Heading, headedColumns, type Span } from './headed-columns.ts';
import { areColumnNumbers, isYear, nameCountedGroups } from './names-or-values.ts';
import { areUnits, isUnitOfColumns } from './units.ts';

/** No name of a column begins with it, as the end of "Beitrag für das 1. Kind" does. */
const LINKING_WORD =
  /^(?:für|der|die|das|des|dem|von|vom|und|oder|mit|ohne|nach|im|in|am|an|auf|zu|zur|zum|aus|bei|for|of|the|and|or|by|with|to|on|from) /;

/** Whether the same names follow each other below every text of a line, as "Commitments" and "Payments" below each year. */
function headsRepeated({ atoms }: TableLine, further: readonly TableLine[]): boolean {
  const isAbove = (atom: Atom, line: TableLine) => line.atoms.some((other) => sharedWidth(other, atom) > 0);
  const below = further.find((line) => atoms.some((atom) => isAbove(atom, line)));
  const over = below ? atoms.filter((atom) => isAbove(atom, below)) : [];
  if (!below || over.length < 2) return false;
  // Those of the rows can stand before them.
  const names = below.atoms.slice(below.atoms.length % over.length).map(({ text }) => text);
  const width = names.length / over.length;
  return width > 1 && new Set(names).size === width && names.every((name, index) => name === names[index % width]);
}

/**
 * Headings of neighbouring columns can stand as close as the words of one. They are several where each stands exactly
 * above its column, with more than a blank between them. Where nothing below names these, it is enough that one of them
 * would have no heading, or that the other lines keep them apart.
 */
export function partHeadings(lines: readonly TableLine[], columns: readonly Column[], blank: number): TableLine[] {
  const named = new Set<number>();
  const areBlanks = ({ words, size }: Atom) =>
    words.slice(1).every(({ left }, index) => {
      const before = words[index];
      return (left - before.right) / size < widestBlankBehind(before.text, blank);
    });
  // As in "1,000 acres" and "in 1 000": in the middle of its columns, and its words begin and end elsewhere than they do.
  const isOneName = (atom: Atom, [first, last]: [number, number], canBeOne: boolean) => {
    const off = middleOf(atom) - (columns[first][0] + columns[last][1]) / 2;
    const isOwn = (part: Atom, index: number) => isAligned(part, columns[first + index]);
    const parts = cutAtColumns(atom, columns);
    const isWhole = parts.some(({ text }, index) => index > 0 && LINKING_WORD.test(text));
    return Math.abs(off) < 0.5 * atom.size && areBlanks(atom) && (isWhole || (canBeOne && !parts.some(isOwn)));
  };
  // As "Percentage change on previous year", alone in the middle below the names of all columns but the first.
  const isBelowAll = ({ atoms: [atom, ...others] }: TableLine) => {
    const names = lines.flatMap((line) => line.atoms.filter((name) => name !== atom && name.left > columns[0][1]));
    const [left, right] = [Math.min(...names.map((name) => name.left)), Math.max(...names.map((name) => name.right))];
    return (
      others.length === 0 &&
      names.length >= columns.length - 1 &&
      Math.abs(middleOf(atom) - (left + right) / 2) < atom.size &&
      areBlanks(atom)
    );
  };
  // As "Grade 4" and "Grade 8", each above a number and its error.
  const areGroups = ({ atoms }: TableLine) => {
    const wide = atoms.map((atom) => headedColumns(atom, columns)).filter(([first, last]) => last > first);
    const [first, ...others] = wide.map(([from, to]) => to - from);
    return others.length > 0 && others.every((width) => width === first);
  };
  const ownColumn = (atom: Atom) => {
    const [first, last] = headedColumns(atom, columns);
    return first === last ? first : undefined;
  };
  const parted = lines.toReversed().map((line) => {
    const others = lines.filter((other) => other !== line).map(({ atoms }) => new Set(atoms.map(ownColumn)));
    const isOfGroups = areGroups(line);
    const areWhole = headsRepeated(line, lines.slice(lines.indexOf(line) + 1));
    const atoms = line.atoms.flatMap((atom) => {
      const [first, last] = headedColumns(atom, columns);
      const under = columns.flatMap((_, column) => (column >= first && column <= last ? column : []));
      const canBeOne = /^(?:in )?\d/i.test(atom.text) || isOfGroups;
      if (
        areWhole ||
        isBelowAll(line) ||
        first === last ||
        atom.words.length < under.length ||
        (isOfGroups && areNumberedNames(line.atoms))
      )
        return atom;
      const isInBrackets = /^\([^()]*\)$/.test(atom.text);
      // As "EUR million" below the years of some of the columns.
      const isOwn = (part: Atom, index: number) => isAligned(part, columns[first + index]);
      const isUnit = isUnitOfColumns(atom.text) && areBlanks(atom) && !cutAtColumns(atom, columns).every(isOwn);
      if (isInBrackets || isUnit || isOneName(atom, [first, last], canBeOne)) return atom;
      if (under.some((column) => named.has(column))) {
        const parts = cutAtColumns(atom, columns);
        const isApart = (part: Atom, { words, right }: Atom) =>
          (part.left - right) / part.size > widestBlankBehind(words[words.length - 1].text, blank);
        const isOwn = (part: Atom, index: number) =>
          isAligned(part, columns[first + index]) && (index === 0 || isApart(part, parts[index - 1]));
        return parts.every(isOwn) ? parts : atom;
      }
      const isBare = under.some((column) => !others.some((other) => other.has(column)));
      const areApart = others.some((other) => under.every((column) => other.has(column)));
      return isBare || areApart ? cutAtColumns(atom, columns) : atom;
    });
    for (const [first, last] of atoms.map((atom) => headedColumns(atom, columns))) {
      for (let column = first; column <= last; column++) named.add(column);
    }
    return { ...line, atoms };
  });
  return parted.reverse();
}

/**
 * Whether the texts of a line share all columns below between them, each in the middle of several. Else a text directly
 * above another is its first line.
 */
function areOverGroups({ atoms, baseline }: TableLine, below: TableLine, columns: readonly Column[]): boolean {
  const named = new Set(below.atoms.map((atom) => headedColumns(atom, columns)[0]));
  const headings = atoms
    .map((atom) => ({ text: [atom.text], last: atom, baseline, columns: headedColumns(atom, columns) }))
    .filter((heading) => heading.columns[1] > 0 || named.has(0));
  if (headings.length < 2 || !headings.every((heading) => named.has(heading.columns[0]))) return false;
  const spans = columnsOver(headings, (column) => named.has(column), columns, undefined);
  // Columns at the left can have a name of their own beside those of the groups.
  const covered = spans.reduce((sum, [first, last]) => sum + last - first + 1, 0);
  const isCentred = ([first, last]: Span, index: number) =>
    last > first &&
    Math.abs((columns[first][0] + columns[last][1]) / 2 - middleOf(headings[index].last)) <
      0.3 * headings[index].last.size;
  return covered === columns.length - Math.max(1, spans[0][0]) && spans.every(isCentred);
}

const FEWEST_OF_GROUP = 3;
/** In text sizes. */
const OFF_MIDDLE = 0.15;

/** Whether the same names follow each other below every other text of a line, as "n", "%" and "95% CI" below "Men" and "Women". */
function areOverRepeated(upper: readonly Atom[], all: readonly Atom[]): boolean {
  // That of the rows can stand before them.
  const names = all.slice(all.length % upper.length);
  const width = names.length / upper.length;
  const isOver = (heading: Atom, index: number) => {
    const [first, last] = [names[index * width], names[(index + 1) * width - 1]];
    return heading.left > first.left && heading.right < last.right;
  };
  return (
    new Set(upper.map(({ text }) => text)).size === upper.length &&
    upper.length > 1 &&
    Number.isInteger(width) &&
    width >= FEWEST_OF_GROUP &&
    names.every(({ text }, index) => text === names[index % width].text) &&
    upper.every(isOver)
  );
}

/** Whether a text stands in the middle below several names, as the unit of their columns; so does what is beside it. */
const isBelowSeveral = (atoms: readonly Atom[], headings: readonly Heading[]) =>
  atoms.some((atom) => {
    const above = headings.filter(({ last }) => sharedWidth(last, atom) > 0.3 * atom.size);
    const [first, last] = [above[0]?.last, above.at(-1)?.last];
    return above.length > 1 && Math.abs((first!.left + last!.right) / 2 - middleOf(atom)) < atom.size;
  });

/** In text sizes; lines of one text stand nearer. */
const NARROWEST_ROW_PITCH = 1.35;

/** Whether names of all columns, or units, stand as far below a line as the rows from each other: then they are two rows. */
function areFullRows(upper: TableLine, line: TableLine, body: readonly TableLine[], columns: readonly Column[]) {
  if (line.atoms.length !== columns.length && !areUnits(line.atoms)) return false;
  if (upper.atoms.some(({ text }) => OPEN_END.test(text))) return false;
  // As "Cargo" above "(million tonnes)", beside names of a single line.
  const [name, ...others] = upper.atoms;
  const below = line.atoms.filter((atom) => sharedWidth(name, atom) > 0);
  if (others.length === 0 && below.every(({ text }) => text.startsWith('('))) return false;
  // A single text can be a further line of the row above.
  const rows = body.filter(({ atoms }) => atoms.length > 1);
  const pitches = rows.slice(1).map(({ baseline }, index) => rows[index].baseline - baseline);
  const pitch = upper.baseline - line.baseline;
  return pitch > NARROWEST_ROW_PITCH * line.size && pitch > (median(pitches) ?? pitch) - 0.1 * line.size;
}

/**
 * Whether a name above units is that of several columns: these repeat below fewer names, as "kWh" and "€" below "Strom" and
 * "Gas", or one of them has no name of its own, as "%" beside "Anzahl" below "Stimmen".
 */
export function areUnitsOfGroups(
  above: readonly TableLine[],
  atoms: readonly Atom[],
  columns: readonly Column[],
): boolean {
  const [upper] = above.slice(-1);
  if (!upper || !areUnits(atoms)) return false;
  const named = above.flatMap((line) => line.atoms.map((atom) => headedColumns(atom, columns)));
  const isBare = (atom: Atom) => {
    const [column] = headedColumns(atom, columns);
    return !named.some(([first, last]) => column >= first && column <= last);
  };
  const areFewer = upper.atoms.length < atoms.length && new Set(atoms.map(({ text }) => text)).size < atoms.length;
  return areFewer || (!isBare(atoms[0]) && atoms.some(isBare));
}

const isApartFrom = (atom: Atom, { atoms }: TableLine) => atoms.every((other) => sharedWidth(other, atom) <= 0);

/**
 * Whether a text names not only the column below it: its neighbours there have nothing above them, though names without
 * anything below stand on the upper line. Names of one line would all stand on the same one.
 */
function isOverNeighbours(upper: TableLine | undefined, line: TableLine, atom: Atom): boolean {
  const index = line.atoms.indexOf(atom);
  const isBare = (other: Atom | undefined) => other !== undefined && upper !== undefined && isApartFrom(other, upper);
  // As "2024" or "March 2024" above "Votes", "%" and "Seats".
  const endsWithYear = ({ words }: Atom) => YEAR.test(words[words.length - 1].text);
  const isOfYear = upper?.atoms.some((other) => endsWithYear(other) && sharedWidth(other, atom) > 0);
  if (isOfYear && isBare(line.atoms[index - 1]) && isBare(line.atoms[index + 1])) return true;
  return (
    /^[\p{Lu}\d]/u.test(atom.text) &&
    isBare(line.atoms[index - 1]) &&
    isBare(line.atoms[index + 1]) &&
    upper!.atoms.filter((other) => isApartFrom(other, line)).length > 1
  );
}

/** Whether a text stands in the middle above three years or more that have no other, and not only above the one below it. */
function isOverYears(heading: Atom, atom: Atom, upper: TableLine, { atoms }: TableLine): boolean {
  const isBare = (other: Atom) =>
    isYear(other) && upper.atoms.every((text) => text === heading || sharedWidth(text, other) <= 0);
  const at = atoms.indexOf(atom);
  const [before, behind] = [atoms.slice(0, at).toReversed(), atoms.slice(at + 1)].map((beside) => {
    const end = beside.findIndex((other) => !isBare(other));
    return beside.slice(0, end < 0 ? undefined : end);
  });
  return isBare(atom) && before.length > 0 && before.length === behind.length;
}

/** Names that are centred beside a group and the names of its columns stand on the line of the group. */
export function liftCentred(lines: readonly TableLine[], columns: readonly Column[]): readonly TableLine[] {
  const [upper, middle, lower, ...more] = lines;
  if (!lower || more.length > 0) return lines;
  const off = middle.baseline - (upper.baseline + lower.baseline) / 2;
  const columnOf = (atom: Atom) => headedColumns(atom, columns)[0];
  const taken = new Set([...upper.atoms, ...lower.atoms].map(columnOf));
  if (Math.abs(off) > OFF_MIDDLE * middle.size || middle.atoms.some((atom) => taken.has(columnOf(atom)))) return lines;
  const lifted = { ...upper, atoms: [...upper.atoms, ...middle.atoms].sort((a, b) => a.left - b.left) };
  const isBelowGroup = (atom: Atom) => !isApartFrom(atom, upper) && isOverNeighbours(lifted, lower, atom);
  const isOverSeveral = (atom: Atom) => lower.atoms.filter((other) => sharedWidth(other, atom) > 0).length > 1;
  // A short one can also stand between two names.
  const isBetween = (atom: Atom) =>
    isApartFrom(atom, lower) &&
    lower.atoms.some((other) => columnOf(other) === columnOf(atom)) &&
    [lower.atoms[0].right < atom.left, lower.atoms[lower.atoms.length - 1].left > atom.right].every(Boolean);
  const isOverNames = (atom: Atom) => isOverSeveral(atom) || isBetween(atom);
  return lower.atoms.some(isBelowGroup) || upper.atoms.every(isOverNames) ? [lifted, lower] : lines;
}

const FEWEST_YEARS = 3;

/** As "EUR million" below all years: a single text in the middle is no next line of the year above it. */
function isBelowYears({ atoms }: TableLine, upper: TableLine, columns: readonly Column[]): boolean {
  const [names, texts] = [upper.atoms, atoms].map((all) => all.filter(({ left }) => left > columns[0][1]));
  return (
    texts.length === 1 &&
    names.length >= FEWEST_YEARS &&
    names.every(isYear) &&
    // Years at the right of their columns leave room before the first.
    [names[0].left, columns[1][0]].some(
      (left) => Math.abs(middleOf(texts[0]) - (left + names[names.length - 1].right) / 2) < 0.5 * texts[0].size,
    )
  );
}

/**
 * Whether a text stands in the middle above the names of several groups, and not only above the one below it. The same names
 * follow each other below each of these, as years do.
 */
function isOverGroups(heading: Atom, { atoms }: TableLine, further: readonly TableLine[], rows: Column): boolean {
  const groups = atoms.filter(({ left }) => left > rows[1]);
  const names = further[0]?.atoms.filter(({ left }) => left > rows[1]).map(({ text }) => text) ?? [];
  const width = names.length / groups.length;
  return (
    groups.length > 2 &&
    width > 1 &&
    new Set(names).size === width &&
    names.every((name, index) => name === names[index % width]) &&
    Math.abs(middleOf(heading) - (middleOf(groups[0]) + middleOf(groups[groups.length - 1])) / 2) < 0.5 * heading.size
  );
}

/** Whether a text stands in the middle above all others, and not only above one of them. */
const isAboveAll = (heading: Atom, names: readonly Atom[]) =>
  Math.abs(middleOf(heading) - (names[0].left + names[names.length - 1].right) / 2) < heading.size;

/** Heads the columns that a total is made of; before a small letter it is the first word of a single name. */
const PARTS = /^(?:darunter|davon|hiervon|of which|thereof):?$/i;

export function findHeadings(
  lines: readonly TableLine[],
  body: readonly TableLine[],
  columns: readonly Column[],
  rulings?: Barriers,
): Heading[] {
  const open: Heading[] = [];
  const found: Heading[] = [];
  for (const [index, line] of lines.entries()) {
    const { atoms, baseline } = line;
    const upper = lines[index - 1];
    // That of the rows can stand on a line of its own between them.
    const isOver = (other: TableLine) => other.atoms.some((text) => atoms.some((atom) => sharedWidth(text, atom) > 0));
    const nearest = lines.slice(0, index).findLast(isOver);
    const isAbove = (atom: Atom) => !isApartFrom(atom, line);
    const isBelowGroups =
      (upper && areOverGroups(upper, line, columns)) ||
      // Names of single columns can stand beside those of the groups.
      (nearest && [nearest.atoms, nearest.atoms.filter(isAbove)].some((names) => areOverRepeated(names, atoms)));
    const isGroup = (atom: Atom) => {
      const below = atoms.filter((other) => sharedWidth(atom, other) > 0);
      return headedColumns(atom, columns)[1] > 0 && below.length > 0 && !below.some((other) => areAligned(atom, other));
    };
    const holdsGroup = upper?.atoms.some(isGroup);
    // Below a group, "Number" and the like name single columns, and so they do beside it.
    const isOwn = ({ text }: Atom) => holdsGroup && atoms.filter((other) => other.text === text).length > 1;
    const names = atoms.filter(({ left }) => left > columns[0][1]);
    const isOwnRow =
      areColumnNumbers(atoms, upper?.atoms) ||
      areColumnNumbers(upper?.atoms ?? []) ||
      isBelowSeveral(atoms, open) ||
      (nameCountedGroups(names, lines[index + 1]) && open.some(({ last }) => isAboveAll(last, names))) ||
      areUnitsOfGroups(lines.slice(0, index), atoms, columns) ||
      (nearest !== undefined && isBelowYears(line, nearest, columns)) ||
      (upper !== undefined && areFullRows(upper, line, body, columns));
    const ofUnits = columnsOfUnits(atoms, lines.slice(0, index), columns);
    for (const atom of atoms) {
      const under = headedColumns(atom, columns);
      const above = open.filter(({ last }) => sharedWidth(last, atom) > 0);
      const [heading] = above;
      // As "(95% CI)" below "Hazard ratio", on the line of the names that stand below groups.
      const isRest =
        /^\((?:.*\p{L}.*|±)\)$/u.test(atom.text) &&
        heading?.columns[0] === heading?.columns[1] &&
        !atoms.some((other) => other.text !== atom.text && other.text.startsWith('('));
      // A text reaches into no other column whose own name stands beside its next line.
      const reachesOver = atoms.some((other) => {
        const [column, end] = headedColumns(other, columns);
        if (!heading || other === atom || column !== end) return false;
        const [left, right] = columns[column];
        return Math.min(right, heading.last.right) - Math.max(left, heading.last.left) > 0.5 * atom.size;
      });
      const goesOn =
        above.length === 1 &&
        !reachesOver &&
        (isRest || (!isBelowGroups && !isOwnRow && !(ofUnits && under[0] > 0))) &&
        !isOwn(atom) &&
        !(PARTS.test(heading.last.text) && /^\p{Lu}/u.test(atom.text)) &&
        !(nearest === lines[0] && isOverNeighbours(nearest, line, atom)) &&
        !(upper && isOverYears(heading.last, atom, upper, line)) &&
        !isOverGroups(heading.last, line, lines.slice(index + 1), columns[0]) &&
        (areAligned(heading.last, atom) || /^(?:und|oder|and|or)(?: |$)/.test(atom.text)) &&
        (heading.baseline - baseline) / atom.size < WIDEST_PITCH &&
        Math.abs(heading.last.size - atom.size) < 0.1 * atom.size &&
        atoms.filter((other) => sharedWidth(heading.last, other) > 0).length === 1 &&
        !isDivided(heading.baseline, baseline, [atom.left, atom.right], rulings);
      for (const other of above) open.splice(open.indexOf(other), 1);
      if (goesOn) {
        heading.text.push(withinWord(heading.text.pop()!, heading.last, atom, columns[under[0]]), atom.text);
        heading.last = atom;
        heading.baseline = baseline;
        heading.columns = [Math.min(heading.columns[0], under[0]), Math.max(heading.columns[1], under[1])];
        open.push(heading);
      } else {
        const next: Heading = { text: [atom.text], last: atom, baseline, columns: under };
        found.push(next);
        open.push(next);
      }
    }
  }
  return found;
}
