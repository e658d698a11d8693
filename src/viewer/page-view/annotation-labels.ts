/**
 * What the engine's annotation layers lack: names for screen readers, whole values, hidden notes that really are hidden.
 */

import type { PageView } from '../registry.ts';
import { showTypedText, typedEntry } from './text-boxes/typed-fields.ts';

/** The annotation flag "Hidden". */
const HIDDEN = 2;

interface EngineAnnotation {
  id: string;
  subtype: string;
  annotationFlags: number;
  /** Of form fields, with the names of the groups around it: "form1[0].#subform[0].iban[0]". */
  fieldName?: string;
  fieldType?: string;
  fieldValue?: unknown;
  /** One box for each letter. */
  comb?: boolean;
  password?: boolean;
  contentsObj?: { str: string };
  richMedia?: { filename: string; contentType: string };
}

async function annotationsOf(page: PageView): Promise<EngineAnnotation[]> {
  try {
    return (await page.pdfPage?.getAnnotations({ intent: 'display' })) ?? [];
  } catch {
    return [];
  }
}

const elementOf = (page: PageView, id: string) =>
  page.div.querySelector<HTMLElement>(`.annotationLayer [data-annotation-id="${CSS.escape(id)}"]`);

/** Names the play buttons of video and audio by what they play. */
function labelMediaButtons(page: PageView, annotations: EngineAnnotation[]): void {
  for (const { id, richMedia, contentsObj } of annotations) {
    const button = richMedia && elementOf(page, id)?.querySelector<HTMLElement>('.mediaPlayButton');
    if (!button) continue;
    const name = contentsObj?.str.trim() || richMedia.filename;
    button.ariaLabel = `${richMedia.contentType.startsWith('audio/') ? 'Ton' : 'Video'} abspielen: ${name}`;
    button.title = name;
  }
}

/** The engine draws an icon for a note without appearance even when the file hides it. */
function hideHiddenNotes(page: PageView, annotations: EngineAnnotation[]): void {
  for (const { id, subtype, annotationFlags } of annotations) {
    if (subtype !== 'Widget' && annotationFlags & HIDDEN) elementOf(page, id)?.toggleAttribute('hidden', true);
  }
}

/** Fields carry their description as a tooltip only, on the element around the control. */
function labelFormFields(page: PageView): void {
  for (const field of page.div.querySelectorAll<HTMLElement>('.annotationLayer section')) {
    const control = field.querySelector<HTMLElement>('input, textarea, select, a');
    if (control && field.title && !control.ariaLabel) control.ariaLabel = field.title;
  }
}

/** Fields without a description: what the file calls them is better than no name at all. */
function nameOtherFields(page: PageView, annotations: EngineAnnotation[]): void {
  for (const { id, fieldName } of annotations) {
    const control = fieldName && elementOf(page, id)?.querySelector<HTMLElement>('input, textarea, select');
    if (control && !control.ariaLabel) control.ariaLabel = fieldName.replace(/^.*\.(?=.)|\[\d+\]$/g, '');
  }
}

/** Some lists take entries of one's own, and the engine shows an empty list for a value that isn't offered. */
function showOwnEntries(page: PageView, annotations: EngineAnnotation[]): void {
  for (const { id, fieldType, fieldValue } of annotations) {
    const [value] = fieldType === 'Ch' && Array.isArray(fieldValue) ? fieldValue : [];
    const list = value ? elementOf(page, id)?.querySelector('select') : undefined;
    if (!list || [...list.options].some((option) => option.value === value)) continue;
    list.add(new Option(value, value));
    if (!list.value.trim()) list.value = value;
  }
}

/**
 * The engine fills a field from its printed look, which has no blanks between boxes and only stars for a password. Who
 * went on typing there would change the rest as well.
 */
function showWholeTexts(page: PageView, annotations: EngineAnnotation[]): void {
  for (const { id, comb, password, fieldValue } of annotations) {
    if (!(comb || password) || typeof fieldValue !== 'string' || typedEntry(page, id)?.value !== undefined) continue;
    const control = elementOf(page, id)?.querySelector('input');
    if (!control || control.value !== control.defaultValue || control === document.activeElement) continue;
    const text = control.maxLength > 0 ? fieldValue.slice(0, control.maxLength) : fieldValue;
    if (text === control.value) continue;
    control.value = text;
    const typing = new AbortController();
    control.addEventListener('input', () => typing.abort(), { signal: typing.signal });
    // The engine brings the printed look back.
    const keep = () => {
      control.value = text;
    };
    control.addEventListener('blur', keep, { signal: typing.signal });
  }
}

/** The browser would keep what is typed in its own files, in the clear, also for an encrypted document. */
function keepInputFromBrowser(page: PageView): void {
  for (const control of page.div.querySelectorAll('input, textarea, select'))
    control.setAttribute('autocomplete', 'off');
}

/** Call it whenever a page's annotation layer was drawn. */
export async function completeAnnotationLayer(page: PageView): Promise<void> {
  keepInputFromBrowser(page);
  showTypedText(page);
  labelFormFields(page);
  const annotations = await annotationsOf(page);
  nameOtherFields(page, annotations);
  showOwnEntries(page, annotations);
  showWholeTexts(page, annotations);
  labelMediaButtons(page, annotations);
  hideHiddenNotes(page, annotations);
}

/** Call it whenever a page's XFA layer was drawn: controls get the caption of the field around them as their name. */
export function completeXfaLayer(page: PageView): void {
  keepInputFromBrowser(page);
  for (const control of page.div.querySelectorAll<HTMLElement>('.xfaLayer :is(input, textarea, select)')) {
    if (control.ariaLabel) continue;
    const caption = control.closest('.xfaField')?.querySelector('.xfaCaption, .xfaCaptionForCheckButton');
    const name = caption?.textContent?.trim();
    if (name) control.ariaLabel = name;
  }
}
