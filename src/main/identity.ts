/** Who the program is, to the system and to its own pages. */

export const PRODUCT_NAME = 'Parvela';
export const PUBLISHER = 'Halvern';

export const APP_SCHEME = 'app';
export const APP_HOST = 'parvela';
export const APP_ORIGIN = `${APP_SCHEME}://${APP_HOST}`;
export const APP_INDEX = 'index.html';
