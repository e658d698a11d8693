/** The inks of a page: a switch for each, how much of the page it covers, and how much lies under the pointer. */

import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { byteToPercent } from './composite.ts';
import type { InkPlate } from './separations.ts';

interface InkTableProps {
  /**
   * Names have to be unique: they are the keys of the rows and what `hidden` refers to.
   */
  inks: readonly InkPlate[];
  hidden: ReadonlySet<string>;
  /**
   * Receives the complete new set, not just the ink that was switched. The table keeps no state;
   * the caller has to pass the set back as `hidden`.
   */
  onHide: (hidden: ReadonlySet<string>) => void;
  /** The index of the pixel under the pointer. */
  pixel: number | undefined;
}

export function InkTable({ inks, hidden, onHide, pixel }: InkTableProps) {
  // Adds the tints before rounding, so the total may differ from the sum of the rows: two inks of
  // 1 show 0 % each but 1 % together, since 2 / 2.55 is 0.78. Four full inks give 1020 / 2.55 =
  // 400 %. The total takes in hidden inks too.
  const atPointer = (plates: readonly InkPlate[]) =>
    pixel === undefined ? '–' : `${byteToPercent(plates.reduce((total, { tint }) => total + tint[pixel], 0))} %`;
  // Builds a new set each time, as `hidden` is read-only and React notices a change of state by
  // identity.
  const show = (name: string, isShown: boolean) =>
    onHide(new Set(isShown ? [...hidden].filter((other) => other !== name) : [...hidden, name]));
  // Shares below 10 keep one decimal, so 7.3 stays "7.3 %" while 42.6 becomes "43 %". The colour
  // swatch relies on an array turning into text with commas: [0, 160, 227] gives `rgb(0,160,227)`.
  return (
    <table className="w-full table-fixed text-right text-label tabular-nums">
      <caption className="sr-only">Druckfarben der Seite</caption>
      <thead className="text-caption text-muted *:*:pb-1 *:*:font-medium">
        <tr>
          <th scope="col" className="text-left">
            Druckfarbe
          </th>
          <th scope="col" className="w-16" title="Anteil an der Fläche der Seite">
            Fläche
          </th>
          <th scope="col" className="w-16">
            Zeiger
          </th>
        </tr>
      </thead>
      <tbody>
        {inks.map((ink) => (
          <tr key={ink.name}>
            <th scope="row" className="text-left wrap-anywhere">
              <Checkbox checked={!hidden.has(ink.name)} onChange={(isShown) => show(ink.name, isShown)}>
                <span
                  className="mr-2 inline-block size-3 rounded-xs align-[-1px] ring-1 ring-line-strong"
                  style={{ background: `rgb(${ink.rgb})` }}
                />
                {ink.name}
              </Checkbox>
            </th>
            <td>{ink.share.toFixed(ink.share < 10 ? 1 : 0)} %</td>
            <td>{atPointer([ink])}</td>
          </tr>
        ))}
      </tbody>
      <tfoot className="border-t border-line font-semibold *:*:pt-1.5">
        <tr>
          <th scope="row" colSpan={2} className="text-left font-semibold">
            Gesamt
          </th>
          <td>{atPointer(inks)}</td>
        </tr>
      </tfoot>
    </table>
  );
}
