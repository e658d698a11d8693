/** Where overlays that belong to the pages are drawn: they scroll with the pages because they live among them. */

const CLASS_NAME = 'pv-overlay-root';

/** The overlay element of a view's scroll container, made when first asked for. */
export function overlayRoot(container: HTMLElement): HTMLElement {
  const existing = [...container.children].find((child) => child.classList.contains(CLASS_NAME));
  if (existing) return existing as HTMLElement;
  const root = document.createElement('div');
  root.className = CLASS_NAME;
  Object.assign(root.style, { position: 'absolute', top: '0', left: '0', width: '0', height: '0', zIndex: '30' });
  container.append(root);
  return root;
}

/** Where the element's inner box begins inside the container's scrolled content. */
export function offsetInContainer(container: HTMLElement, element: HTMLElement): { x: number; y: number } {
  const outer = container.getBoundingClientRect();
  const inner = element.getBoundingClientRect();
  return {
    x: inner.left - outer.left + container.scrollLeft - container.clientLeft + element.clientLeft,
    y: inner.top - outer.top + container.scrollTop - container.clientTop + element.clientTop,
  };
}
