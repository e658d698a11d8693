/** Finds the frames of an OpenDocument text that stand above the paragraph they are anchored to. */

import { odfLength } from '../package/odf-length.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  isIn,
  isNamed,
  type OfficePackage,
  textOf,
} from '../package/office-package.ts';
import { LINE_HEIGHT, standsAbove } from './stands-above.ts';

function ownStyle(opened: OfficePackage, name: string | undefined): Element | undefined {
  return allBelow(opened.part('content.xml'), 'style:style').find((one) => attribute(one, 'style:name') === name);
}

/** Where a paragraph begins below the top of the first page, as long as nothing but empty ones stand before it. */
function topOnPage(paragraph: Element, margin: number, opened: OfficePackage): number | undefined {
  if (!paragraph.parentElement || !isNamed(paragraph.parentElement, 'office:text')) return undefined;
  const look = below(ownStyle(opened, attribute(paragraph, 'text:style-name')), 'style:paragraph-properties');
  let top = margin + (odfLength(attribute(look, 'fo:margin-top')) || 0);
  for (let before = paragraph.previousElementSibling; before; before = before.previousElementSibling) {
    if (isNamed(before, 'text:p') && !textOf(before)) top += LINE_HEIGHT;
    // Others are frames of the page, and lists of what the text uses.
    else if (textOf(before) && !isIn(before, 'draw')) return undefined;
  }
  return top;
}

export function isFrameAbove(frame: Element, paragraph: Element, opened: OfficePackage): boolean {
  const look = below(ownStyle(opened, attribute(frame, 'draw:style-name')), 'style:graphic-properties');
  if (attribute(look, 'style:vertical-pos') !== 'from-top') return false;
  const from = attribute(look, 'style:vertical-rel') ?? '';
  const isOnPage = /^page(-content)?$/.test(from);
  if (!isOnPage && !/^(paragraph(-content)?|char)$/.test(from)) return false;
  const margin = odfLength(
    attribute(below(opened.part('styles.xml'), 'style:page-layout-properties'), 'fo:margin-top'),
  );
  const text = isOnPage ? topOnPage(paragraph, margin || 0, opened) : 0;
  if (text === undefined) return false;
  const given = attribute(frame, 'svg:height') ?? attribute(child(frame, 'draw:text-box'), 'fo:min-height');
  const top = odfLength(attribute(frame, 'svg:y')) + (from === 'page-content' ? margin : 0);
  return standsAbove({ top, height: odfLength(given), isAcross: attribute(look, 'style:wrap') === 'none' }, text);
}
