/*
 * Runs before the first frame, so that the window never opens in the wrong colours. A file of its own because the
 * desktop program allows no inline scripts. What it sets is what src/ui/look/look.ts and src/ui/look/theme-store.ts set later.
 */
(() => {
  try {
    const root = document.documentElement;
    const colors = { light: '#f5f7fb', dark: '#0c1220', gray: '#1f1f24' };

    let scheme = localStorage.getItem('parvela.theme');
    if (!Object.hasOwn(colors, scheme)) scheme = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
    root.dataset.theme = scheme;
    document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colors[scheme]);

    const look = JSON.parse(localStorage.getItem('parvela.settings') ?? '{}');
    const accents = ['logo', 'blue', 'green', 'violet', 'graphite'];
    if (accents.includes(look.accent)) root.dataset.accent = look.accent;
    if ([0.9, 1.1, 1.25].includes(look.uiScale)) root.style.fontSize = `${16 * look.uiScale}px`;
    if (look.motion === 'reduce') root.dataset.motion = 'reduce';
    if (look.darkPages === true) root.dataset.darkPages = 'on';
  } catch {
    // No storage or a damaged record: the page keeps its default look.
  }
})();

// Here and not in the program, which such a browser may not even be able to read.
if (!Math.sumPrecise || !Map.prototype.getOrInsertComputed) {
  document.documentElement.dataset.tooOld = 'true';
  document.addEventListener('DOMContentLoaded', () => {
    const notice = document.createElement('p');
    notice.setAttribute('role', 'alert');
    notice.style.cssText = 'max-width: 32em; margin: 20vh auto; padding: 0 24px; font: 18px/1.5 sans-serif';
    notice.textContent =
      'Dieser Browser ist zu alt für Parvela. Nimm Chrome oder Edge ab Version 147, Firefox ab 144 oder Safari ab 26.2.';
    document.body.prepend(notice);
  });
}
