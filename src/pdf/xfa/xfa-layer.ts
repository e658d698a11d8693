/** What the engine forgets whenever it draws a page of an XFA form anew: in a view, for printing or for converting. */

import { type PageViewport, type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { choicesOf, dataValue, isWrittenOtherwise, shownValue } from './typed-values.ts';
import { xfaInputs } from './xfa-inputs.ts';

/** What scripts have shown (true) and hidden, by the engine's id of the element. */
const presences = new WeakMap<PDFDocumentProxy, Map<string | undefined, boolean>>();

/** What was hidden from the start has no room yet: the elements around it grow, and the page's content shrinks to fit. */
function makeRoom(element: HTMLElement): void {
  for (let outer = element.parentElement; outer && !outer.matches('.xfaPage'); outer = outer.parentElement) {
    const height = `${outer.offsetHeight}px`;
    if (outer.matches('.xfaContentarea')) {
      outer.style.transform = '';
      const share = outer.offsetHeight / outer.scrollHeight;
      if (share < 1) Object.assign(outer.style, { transform: `scale(${share})`, transformOrigin: 'left top' });
    } else if (!outer.matches('.xfaPosition') && outer.style.height) {
      Object.assign(outer.style, { minHeight: outer.style.minHeight || height, height: 'auto' });
    }
  }
}

function showOrHide(element: HTMLElement, isShown: boolean): void {
  // The frame, the background and the template's own "invisible" belong to a wrapper.
  const whole = element.parentElement?.matches('.xfaWrapper') ? element.parentElement : element;
  if (whole.hasAttribute('xfaHidden')) {
    Object.assign(whole.style, { display: isShown ? '' : 'none', flexShrink: '0' });
    makeRoom(whole);
  } else {
    whole.style.visibility = isShown ? '' : 'hidden';
  }
  element.ariaHidden = isShown ? null : 'true';
}

/** A hidden element keeps its place on the page. */
export function setPresence(proxy: PDFDocumentProxy, element: HTMLElement, isShown: boolean): void {
  presences.set(proxy, (presences.get(proxy) ?? new Map()).set(element.dataset.elementId, isShown));
  showOrHide(element, isShown);
}

/** The engine keeps only the first of several chosen entries. In a form's data they stand one on each line. */
function keepSeveralChoices({ annotationStorage }: PDFDocumentProxy, list: HTMLSelectElement, key: string): void {
  const { value } = annotationStorage.getValue(key, { value: list.getAttribute('value') }) as { value: string | null };
  const chosen = value?.split('\n') ?? [];
  for (const option of list.options) option.selected = option.value !== '' && chosen.includes(option.value);
  list.oninput = () =>
    annotationStorage.setValue(key, { value: [...list.selectedOptions].map((option) => option.value).join('\n') });
}

/** The engine would keep numbers and dates as they are typed. Once typed, they stand there as the form reads them. */
function keepValue({ annotationStorage }: PDFDocumentProxy, input: HTMLInputElement, key: string): void {
  input.setAttribute('value', shownValue(input, input.getAttribute('value') ?? ''));
  input.oninput = () => annotationStorage.setValue(key, { value: dataValue(input, input.value) });
  input.onchange = () => {
    input.value = shownValue(input, dataValue(input, input.value));
  };
}

let lists = 0;

/** People may also write what the list doesn't offer. */
function offerChoices(input: HTMLInputElement): void {
  const list = document.createElement('datalist');
  list.id = `xfa-choices-${lists++}`;
  list.append(...choicesOf(input).map(([text]) => new Option(text)));
  input.after(list);
  input.setAttribute('list', list.id);
}

/** Scripts may still change them. */
function lockFields(layer: Element): void {
  for (const field of layer.querySelectorAll<HTMLInputElement>(
    ':is(.xfaReadOnly, .xfaDisabled, .xfaNonInteractive) :is(input, textarea, select)',
  )) {
    if (field.matches('select, [type=checkbox], [type=radio]')) field.disabled = true;
    else field.readOnly = true;
  }
}

/** Call it whenever the engine has drawn a page into `layer`. */
export function restoreXfaLayer(proxy: PDFDocumentProxy, layer: Element): void {
  const inputs = xfaInputs(proxy).map(({ attributes }) => attributes ?? {});
  const keys = new Map(inputs.map(({ fieldId, dataId }) => [fieldId, dataId]));
  // The engine's own names change whenever it opens the file; the order stays.
  const places = new Map(inputs.map(({ fieldId }, index) => [fieldId, index]));
  for (const input of layer.querySelectorAll<HTMLElement>('[fieldId]'))
    input.dataset.elementId = `input ${places.get(input.getAttribute('fieldId')!)}`;
  const keyOf = (input: Element) => keys.get(input.getAttribute('fieldId') ?? '') ?? '';
  // The preset option wins over the chosen one when it stands later in the form.
  for (const radio of layer.querySelectorAll<HTMLInputElement>('input[type=radio]')) {
    const { value } = proxy.annotationStorage.getValue(keyOf(radio), { value: null }) as { value: unknown };
    if (value !== null) radio.checked = value === radio.getAttribute('xfaOn');
  }
  for (const list of layer.querySelectorAll<HTMLSelectElement>('select[multiple]'))
    keepSeveralChoices(proxy, list, keyOf(list));
  for (const input of layer.querySelectorAll('input'))
    if (isWrittenOtherwise(input)) keepValue(proxy, input, keyOf(input));
  for (const input of layer.querySelectorAll<HTMLInputElement>('input[xfaChoices]')) offerChoices(input);
  lockFields(layer);
  for (const element of layer.querySelectorAll<HTMLElement>('[xfaName]')) {
    const isShown = presences.get(proxy)?.get(element.dataset.elementId);
    if (isShown !== undefined) showOrHide(element, isShown);
  }
}

/** A page as the view shows it, with what was typed. Its links lead nowhere. */
export function drawXfaPage(
  proxy: PDFDocumentProxy,
  xfaHtml: object,
  viewport: PageViewport,
  intent: 'display' | 'print',
): HTMLElement {
  // In a form of their own, the options don't untick their twins in the view.
  const form = document.createElement('form');
  const div = form.appendChild(document.createElement('div'));
  const { annotationStorage } = proxy;
  const options = { viewport: viewport.clone({ dontFlip: true }), div, xfaHtml, annotationStorage, intent };
  XfaLayer.render(options as unknown as Parameters<typeof XfaLayer.render>[0]);
  restoreXfaLayer(proxy, div);
  return form;
}
