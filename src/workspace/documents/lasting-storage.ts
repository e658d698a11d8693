/** Whether the browser keeps what the program leaves on the device. */

/** Only Safari has it, and the other browsers on iPhones and iPads, which are made of the same engine. */
const CLEARING_ENGINE = 'GestureEvent';

export const CLEARING_NOTE =
  'Öffnest du Parvela sieben Tage lang nicht, kann dein Browser alles löschen, was er hier aufbewahrt.';

/**
 * Asks for lasting storage where the browser would clear it after seven days without a visit. True when it may still do
 * so: it grants that to installed apps. Such browsers don't trouble the person with the question.
 */
export async function isStorageCleared(): Promise<boolean> {
  if (!(CLEARING_ENGINE in globalThis) || matchMedia('(display-mode: standalone)').matches) return false;
  try {
    return !(await navigator.storage.persist());
  } catch {
    return true;
  }
}
