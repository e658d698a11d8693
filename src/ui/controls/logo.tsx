/** The product's own pictures, each in the variant that fits the colour scheme. */

import { themeStore } from '../look/theme-store.ts';

/** Name and mark side by side. */
export function Logo({ height = 28 }: { height?: number }) {
  const variant = themeStore((state) => (state.resolved === 'dark' ? '-on-dark' : ''));
  return (
    <img
      src={`/brand/parvela-logo${variant}.svg`}
      alt="Parvela"
      draggable={false}
      className="w-auto max-w-none"
      style={{ height }}
    />
  );
}

/** Small sizes have drawings with less detail. */
function detail(size: number) {
  if (size < 40) return '-micro';
  return size < 64 ? '-compact' : '';
}

/** The mark alone, as decoration. */
export function AppIcon({ size = 64, styleClass }: { size?: number; styleClass?: string }) {
  const resolved = themeStore((state) => state.resolved);
  return (
    <img
      src={`/brand/parvela-${resolved}${detail(size)}.svg`}
      alt=""
      aria-hidden
      draggable={false}
      width={size}
      height={size}
      className={styleClass}
    />
  );
}
