/** For rows that scroll to the side only: a wheel turns one way, and there is nothing to scroll up or down in them. */

import type { WheelEvent } from 'react';

export function scrollSideways({ currentTarget, deltaX, deltaY }: WheelEvent): void {
  if (!deltaX) currentTarget.scrollLeft += deltaY;
}
