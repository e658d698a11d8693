/** A press on a form field may come while an edit draws the pages anew, before the field is there. */

import { pagesInPlace, partInPlace } from '../freeze-frame.ts';

/** What lies at the pressed place once the fields of its page are there: they come last. */
export async function fieldAt(
  container: HTMLElement,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): Promise<Element | null> {
  const { scrollLeft, scrollTop } = container;
  const target = () => {
    // The person may have scrolled on, or gone to another document.
    const x = clientX + scrollLeft - container.scrollLeft;
    const y = clientY + scrollTop - container.scrollTop;
    const element = document.elementFromPoint(x, y);
    return container.contains(element) ? element : null;
  };
  await pagesInPlace(container);
  await partInPlace(target, '.annotationLayer');
  return target();
}

const CHOICES = '.annotationLayer :is([type="checkbox"], [type="radio"])[data-element-id]:enabled';

/** Ticks the box that was pressed. False where there is none. */
export function pressChoice(target: Element | null): boolean {
  if (!(target instanceof HTMLInputElement) || !target.matches(CHOICES)) return false;
  target.focus({ preventScroll: true });
  target.click();
  return true;
}
