/**
 * Prints a dynamic XFA form as it is shown, with what was typed. The platform's own viewer, which prints all other
 * documents, mostly knows only the page beneath the form.
 */

import { type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { drawXfaPage } from '../../../pdf/xfa/xfa-layer.ts';

// On the screen it is hidden, not left out: of fields that were never laid out, some browsers print no entries.
const RULES = `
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

/** CSS pixels per point. */
const SCALE = 96 / 72;

export async function printXfaForm(proxy: PDFDocumentProxy): Promise<void> {
  const sheet = document.createElement('div');
  sheet.className = 'pv-print';
  const rules = [RULES];
  for (const [index, xfaHtml] of (proxy.allXfaHtml as { children: object[] }).children.entries()) {
    const viewport = XfaLayer.getPageViewport(xfaHtml, { scale: SCALE });
    const page = document.createElement('div');
    const name = `pv-print-${index}`;
    Object.assign(page.style, { width: `${viewport.width}px`, height: `${viewport.height}px`, page: name });
    rules.push(`@page ${name} { size: ${viewport.width}px ${viewport.height}px; margin: 0; }`);
    page.append(drawXfaPage(proxy, xfaHtml, viewport, 'print'));
    sheet.append(page);
  }
  const styles = new CSSStyleSheet();
  styles.replaceSync(rules.join('\n'));
  document.adoptedStyleSheets.push(styles);
  document.body.append(sheet);
  const clear = () => {
    sheet.remove();
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== styles);
  };
  window.addEventListener('afterprint', clear, { once: true });
  await Promise.all([...sheet.querySelectorAll('img')].map((image) => image.decode().catch(() => {})));
  window.print();
}
