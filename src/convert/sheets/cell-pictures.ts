/** Pictures that Excel keeps in cells, not above them. For older programs the file calls each an error. */

import type { FlowImage } from '../flow-document.ts';
import { attribute, type OfficePackage } from '../package/office-package.ts';

const PICTURE_KEY = '_rvRel:LocalImageIdentifier';
const ALT_KEY = 'Text';

/** Whatever version of their namespace they belong to. */
const named = (root: Element | Document | undefined, name: string): Element[] =>
  Array.from(root?.getElementsByTagNameNS('*', name) ?? []);

/** A cell names its metadata, these a value of several parts, and one of the parts the picture's file. */
export function cellPictures(opened: OfficePackage): (cell: Element) => FlowImage | undefined {
  const metadata = opened.part(opened.besideMain('metadata'));
  const values = opened.part('xl/richData/rdrichvalue.xml');
  if (!metadata || !values) return () => undefined;
  const uses = named(named(metadata, 'valueMetadata')[0], 'rc').map((use) => Number(use.getAttribute('v')));
  const rich = named(metadata, 'rvb').map((use) => named(values, 'rv')[Number(use.getAttribute('i'))]);
  const keys = named(opened.part('xl/richData/rdrichvaluestructure.xml'), 's').map((structure) =>
    named(structure, 'k').map((key) => key.getAttribute('n')),
  );
  const list = 'xl/richData/richValueRel.xml';
  const files = named(opened.part(list), 'rel').map(
    (file) => opened.relationships(list).get(attribute(file, 'r:id') ?? '')?.target,
  );
  return (cell) => {
    const value = rich[uses[Number(cell.getAttribute('vm')) - 1]];
    const part = (key: string) =>
      named(value, 'v')[keys[Number(value?.getAttribute('s'))]?.indexOf(key) ?? -1]?.textContent ?? undefined;
    const file = files[Number(part(PICTURE_KEY) ?? Number.NaN)];
    const picture = file && opened.picture(file);
    return picture ? { kind: 'image', ...picture, alt: part(ALT_KEY) } : undefined;
  };
}
