/** How documents name a language, such as "de-AT". */

const LANGUAGE_TAG = /^[a-z]{1,8}(-[a-z\d]{1,8})*$/i;

export const isLanguageTag = (text: string) => LANGUAGE_TAG.test(text);
