/*
 * Draws the first page of a long document with the viewer of pdf.js alone. The worker, the
 * container and the viewer are set up once, and each run puts a freshly parsed document into them.
 * The document of the run before is kept until the new one has been drawn.
 */
import 'pdfjs-dist';
import 'pdfjs-dist/web/pdf_viewer.css';
import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { EventBus, PDFFindController, PDFLinkService, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { longDocument } from './document.ts';

export async function prepare() {
  const bytes = await longDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  // Handed to every getDocument call, so starting a worker isn't timed and destroying a loading
  // task doesn't end it.
  const worker = new PDFWorker();
  // As large as the program's view between its panels, so that both draw the same picture.
  document.body.innerHTML =
    '<div style="position:absolute;inset:101px 288px 0 300px;overflow:auto"><div class="pdfViewer"></div></div>';
  const container = document.body.firstElementChild as HTMLDivElement;
  const eventBus = new EventBus();
  const linkService = new PDFLinkService({ eventBus });
  const findController = new PDFFindController({ eventBus, linkService });
  const viewer = new PDFViewer({ container, eventBus, linkService, findController });
  linkService.setViewer(viewer);
  // The scale can be set only when the viewer knows its pages, and this event comes again for each
  // new document.
  eventBus.on('pagesinit', () => {
    viewer.currentScaleValue = 'auto';
  });

  let last: PDFDocumentProxy | undefined;
  return async () => {
    const before = last;
    // pdf.js transfers the buffer to its worker, which would leave nothing for the next run. So
    // each run gives away a copy.
    const proxy = await getDocument({ data: bytes.slice(), worker }).promise;
    last = proxy;
    viewer.setDocument(proxy);
    linkService.setDocument(proxy, null);
    await viewer.onePageRendered;
    setTimeout(() => before?.loadingTask.destroy());
  };
}
