/** Makes the rendering engine's viewer for one document view. */

// The viewer takes the engine's core from the global that this import sets: it has to come first.
import 'pdfjs-dist';
import {
  type DownloadManager,
  EventBus,
  GenericL10n,
  LinkTarget,
  PDFLinkService,
  PDFViewer,
} from 'pdfjs-dist/web/pdf_viewer.mjs';
import { RENDER_ASSETS_PATH } from '../../pdf/engine-worker.ts';
import { EDITOR_MODE_NONE } from '../engine-codes.ts';
import type { AskedFile, ViewerEntry } from '../registry.ts';
import { PageFinder } from '../search/page-finder.ts';
import { tameEngineListeners } from './engine-listeners.ts';
import { eventsForLinks } from './link-focus.ts';
import { waitForFirstPage } from './read-pages.ts';
import { wrapTextBoxes } from './text-boxes/text-box-room.ts';
import { placeTextBoxesByUnits } from './text-boxes/text-box-units.ts';
import { keepTextBoxesWhileZooming } from './text-boxes/text-boxes-while-zooming.ts';
import { keepWritingInTextBoxes } from './text-boxes/writing-text-boxes.ts';
import { keepUnfinishedDrawings } from './unfinished-drawing.ts';
import { drawPagesInWholeSize } from './whole-size.ts';

placeTextBoxesByUnits();
wrapTextBoxes();
keepWritingInTextBoxes();
keepUnfinishedDrawings();
tameEngineListeners();
keepTextBoxesWhileZooming();
drawPagesInWholeSize();

const HIGHLIGHT_COLORS = 'yellow=#FFE14D,green=#7BE38A,blue=#7CC4FF,pink=#FF9ED2,red=#FF6B6B';
/** Phones and tablets may leave a larger canvas empty. Beyond it, only the part in sight is drawn sharp. */
const MAX_CANVAS_PIXELS = matchMedia('(any-pointer: coarse)').matches ? 16_000_000 : 2 ** 25;
/** The engine's code for form fields that can be filled in on the page. */
const ANNOTATION_MODE_FORMS = 2;

/** CSS pixels. */
const NARROW = 480;
const NAMES_WAIT_MS = 150;

/** All that the engine wants of a download manager is to hand out the file behind an icon or a link on the page. */
function attachmentAnnouncer(eventBus: EventBus, askedFiles: AskedFile[]): DownloadManager {
  const openOrDownloadData = (bytes: Uint8Array, filename: string) => {
    askedFiles.push({ bytes, filename });
    eventBus.dispatch('attachmentasked', {});
  };
  return { openOrDownloadData } as DownloadManager;
}

/** Keeps the texts of the elements it was connected to up to date. */
interface ConnectedTexts {
  connectRoot: (root: HTMLElement) => void;
  translateRoots: () => Promise<unknown>;
  disconnectRoot: (root: HTMLElement) => void;
}

/** The engine's own class keeps every view that it was ever connected to. */
class ViewerL10n extends GenericL10n {
  declare private texts: ConnectedTexts;

  override _setL10n(texts: ConnectedTexts): void {
    super._setL10n(texts);
    this.texts = texts;
  }

  override async translate(root: HTMLElement): Promise<void> {
    this.texts.connectRoot(root);
    await this.texts.translateRoots();
  }

  disconnect(root: HTMLElement): void {
    this.texts.disconnectRoot(root);
  }
}

let viewerL10n: ViewerL10n | undefined;

/** The German texts of the engine's own controls, shared by all views. The engine finds them through a link element. */
function germanL10n(): ViewerL10n {
  if (!viewerL10n) {
    const link = document.createElement('link');
    link.rel = 'resource';
    link.type = 'application/l10n';
    link.href = `${RENDER_ASSETS_PATH}l10n/index.json`;
    document.head.append(link);
    viewerL10n = new ViewerL10n('de');
  }
  return viewerL10n;
}

/**
 * `container` has to be positioned absolutely and hold `pages` as its first child. The viewer can't be destroyed: it
 * stops listening when `signal` aborts.
 */
export function createViewer(container: HTMLDivElement, pages: HTMLDivElement, signal: AbortSignal): ViewerEntry {
  const eventBus = new EventBus();
  const linkService = new PDFLinkService({
    eventBus: eventsForLinks(eventBus),
    externalLinkTarget: LinkTarget.BLANK,
    externalLinkRel: 'noopener noreferrer nofollow',
  });
  const find = new PageFinder(container, linkService, eventBus);
  const l10n = germanL10n();
  const askedFiles: AskedFile[] = [];
  const options = {
    container,
    viewer: pages,
    eventBus,
    linkService,
    findController: find,
    downloadManager: attachmentAnnouncer(eventBus, askedFiles),
    l10n,
    annotationMode: ANNOTATION_MODE_FORMS,
    annotationEditorMode: EDITOR_MODE_NONE,
    annotationEditorHighlightColors: HIGHLIGHT_COLORS,
    enableHighlightFloatingButton: false,
    imageResourcesPath: `${RENDER_ASSETS_PATH}images/`,
    maxCanvasPixels: MAX_CANVAS_PIXELS,
    removePageBorders: true,
    enablePermissions: false,
    // Plain text that looks like an address is no link of the document.
    enableAutoLinking: false,
    abortSignal: signal,
  };
  const viewer = new PDFViewer(options);
  // Asked whenever a zoom follows the size of the view. Wide views leave a margin beside the page, phones need the room.
  Object.defineProperty(viewer, 'removePageBorders', { get: () => container.clientWidth < NARROW });
  linkService.setViewer(viewer);
  const entry: ViewerEntry = { viewer, eventBus, linkService, find, container, editor: null, askedFiles };
  const translate = async () => {
    // Every page has a name for screen readers: hundreds of texts, which the first picture needn't wait for.
    await waitForFirstPage(entry, NAMES_WAIT_MS);
    if (signal.aborted) return;
    signal.addEventListener('abort', () => l10n.disconnect(container));
    await l10n.translate(container);
  };
  eventBus.on('pagesinit', () => void translate(), { once: true });
  return entry;
}
