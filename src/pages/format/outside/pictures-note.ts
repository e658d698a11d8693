/** What people should know when pictures couldn't be cut down to what is seen of them. */

import { pluralCount } from '../../../ui/formats.ts';

export const picturesNote = (count: number) =>
  count > 0
    ? `${pluralCount(count, 'Bild steckt', 'Bilder stecken')} noch ganz in der Datei, auch der Teil, der weggeschnitten ist. Er geht erst, wenn auf der Seite etwas geschwärzt wird.`
    : undefined;
