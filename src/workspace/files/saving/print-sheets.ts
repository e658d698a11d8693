/** Prints pages that the program has drawn itself. The platform's own viewer, which prints most documents, isn't asked. */

export interface Sheet {
  /** In CSS pixels. */
  width: number;
  height: number;
  content: HTMLElement;
}

/** CSS pixels per point. */
export const SHEET_SCALE = 96 / 72;

// On the screen it is hidden, not left out: of fields that were never laid out, some browsers print no entries.
const RULES = `
  @page { margin: 0; }
  @media screen {
    .pv-print { position: fixed; width: 0; height: 0; overflow: hidden; visibility: hidden; }
  }
  @media print {
    html, body { display: block !important; height: auto !important; overflow: visible !important; }
    body > :not(.pv-print) { display: none !important; }
    .pv-print { color-scheme: only light; color: CanvasText; font-family: var(--font-sans); }
    .pv-print > div { position: relative; overflow: hidden; break-after: page; }
    .pv-print > div:last-child { break-after: auto; }
  }
`;

/** Each sheet on a page of its own size. `onGone` is called when the platform no longer needs them. */
export async function printSheets(sheets: readonly Sheet[], onGone?: () => void): Promise<void> {
  const all = document.createElement('div');
  all.className = 'pv-print';
  const rules = [RULES];
  for (const [index, { width, height, content }] of sheets.entries()) {
    const page = document.createElement('div');
    const name = `pv-print-${index}`;
    Object.assign(page.style, { width: `${width}px`, height: `${height}px`, page: name });
    rules.push(`@page ${name} { size: ${width}px ${height}px; margin: 0; }`);
    page.append(content);
    all.append(page);
  }
  const styles = new CSSStyleSheet();
  styles.replaceSync(rules.join('\n'));
  document.adoptedStyleSheets.push(styles);
  document.body.append(all);
  const clear = () => {
    all.remove();
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== styles);
    onGone?.();
  };
  window.addEventListener('afterprint', clear, { once: true });
  await Promise.all([...all.querySelectorAll('img')].map((image) => image.decode().catch(() => {})));
  window.print();
}
