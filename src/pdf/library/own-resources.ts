/**
 * Pages often share their lists of fonts and pictures. The library writes what is drawn on one page into the shared list,
 * and then the whole list into each page: what is drawn on one would travel with every other, and long files grow fortyfold.
 */

import { PDFDict, PDFName, PDFPageLeaf } from '@cantoo/pdf-lib';
import { patch, privateMember } from './patch.ts';

const [RESOURCES, ...LISTS] = ['Resources', 'Font', 'XObject', 'ExtGState'].map(PDFName.of);

function ownResources(page: PDFPageLeaf): PDFDict {
  const { context } = page;
  const own = context.lookupMaybe(page.getInheritableAttribute(RESOURCES), PDFDict)?.clone() ?? context.obj({});
  for (const key of LISTS) {
    const list = own.lookupMaybe(key, PDFDict);
    if (list) own.set(key, list.clone());
  }
  return own;
}

patch(
  PDFPageLeaf.prototype,
  'normalize',
  (original) =>
    function (this: PDFPageLeaf) {
      if (!privateMember<boolean>(this, 'normalized')) this.set(RESOURCES, ownResources(this));
      original.call(this);
    },
);
