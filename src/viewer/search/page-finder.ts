/**
 * The engine's search in one view: marks all matches on the pages and moves from one to the next. It reads the page
 * texts that the search list reads too, and can mark without moving the view, or choose one certain match.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type EventBus, PDFFindController, type PDFLinkService } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { findHits, TYPED } from './find-hits.ts';
import { getPageText, nextPageText } from './page-text.ts';
import { buildSearchPattern } from './search-pattern.ts';
import './search-marks.css';

interface FindTarget {
  /** 1-based. */
  page: number;
  /** Where the match starts in the page's text. */
  index: number;
  /** In a form field or a text box: only its page can be shown. */
  isTyped?: boolean;
}

/** Where the controller looks next, which its types call empty. */
interface Place {
  pageIdx: number;
  matchIdx: number | null;
}

interface FoundText {
  index: number;
  length: number;
}

interface FindEvent {
  state: number;
  matchesCount: { current: number };
}

export interface FindOptions {
  query: string;
  /** Go on to the next match instead of starting a new search. */
  again?: boolean;
  caseSensitive?: boolean;
  entireWord?: boolean;
  /** Search backwards. */
  previous?: boolean;
  matchDiacritics?: boolean;
  /** Only mark the matches, unless a search is shown already: the view stays where it is. */
  keepPlace?: boolean;
  /** The match to go to, instead of the first one from the current page on. */
  target?: FindTarget;
}

const PENDING = 3;
const NONE = { pageIdx: -1, matchIdx: -1 };

/** A match nearer than this share of the view's height to its upper or lower edge is moved further in. */
const MARGIN = 0.1;
/** There it then stands, as a share of the height. */
const PLACE = 0.3;

/** What the controller asks of a document, answered with the texts that are read already. Each is noted in `texts`. */
function sharedTexts(proxy: PDFDocumentProxy, texts: string[]): PDFDocumentProxy {
  const getPage = async (page: number) => ({
    getTextContent: async () => {
      // What was typed lies outside of the text that can be marked.
      [texts[page - 1]] = ((await nextPageText(proxy, page)) ?? '').split(TYPED, 1);
      return { items: [{ str: texts[page - 1] }] };
    },
  });
  return { getPage } as unknown as PDFDocumentProxy;
}

/** The engine counts a page's letters without its line breaks. */
const engineLength = (text: string) => text.replaceAll('\n', '').length;

/** Moves the view only as far as needed, and nothing around it. */
function scrollToMatch(container: HTMLElement, match: HTMLElement): void {
  const view = container.getBoundingClientRect();
  const { top, bottom, left, right, width } = match.getBoundingClientRect();
  const margin = MARGIN * view.height;
  if (top < view.top + margin || bottom > view.bottom - margin) {
    container.scrollTop += top - view.top - PLACE * view.height;
  }
  if (left < view.left || right > view.right) container.scrollLeft += left + width / 2 - view.left - view.width / 2;
}

export class PageFinder extends PDFFindController {
  declare _selected: { pageIdx: number; matchIdx: number };
  declare _scrollMatches: boolean;
  declare _pageMatches: number[][];
  declare _pageDiffs: unknown[];
  /** The next step begins the search afresh. */
  declare _dirtyMatch: boolean;
  /** Fulfilled once the controller has its document. */
  declare _firstPageCapability: { promise: Promise<void> };

  /** By page index, as far as they are read. */
  private texts: string[] = [];
  /** How the engine gets from its simplified text to the page's own. */
  private engineDiffs: unknown[] = [];
  private keepPlace = false;
  private target: FindTarget | null = null;
  /** In the text as the engine counts it, which is without line breaks. */
  private targetPosition = 0;

  constructor(
    private readonly container: HTMLElement,
    private readonly pages: PDFLinkService,
    private readonly eventBus: EventBus,
  ) {
    let finder: PageFinder | undefined;
    const linkService = {
      get pagesCount() {
        return pages.pagesCount;
      },
      get page() {
        return finder?.target?.page ?? pages.page;
      },
      set page(page: number) {
        finder?.showPage(page);
      },
    };
    // Who searches has already waited for the end of the typing.
    super({ linkService: linkService as PDFLinkService, eventBus, delay: 0, updateMatchesCountOnProgress: true });
    finder = this;
    eventBus.on('updatefindcontrolstate', (event: FindEvent) => this.settle(event));
  }

  override setDocument(proxy: PDFDocumentProxy): void {
    this.texts = [];
    this.engineDiffs = [];
    super.setDocument(proxy && sharedTexts(proxy, this.texts));
  }

  /** The same matches as in the search list: the engine knows neither "STRASSE" nor a line that ends after a hyphen. */
  override match(query: string | string[], content: string, pageIndex: number): FoundText[] | undefined {
    const text = this.texts[pageIndex];
    const { caseSensitive = false, entireWord = false, matchDiacritics = false } = this.state as unknown as FindOptions;
    this.engineDiffs[pageIndex] ??= this._pageDiffs[pageIndex];
    this._pageDiffs[pageIndex] = this.engineDiffs[pageIndex];
    if (!matchDiacritics || typeof query !== 'string' || text === undefined) {
      return super.match(query, content, pageIndex);
    }
    // These are places in the page's own text, not in the one that the engine has simplified.
    this._pageDiffs[pageIndex] = undefined;
    const pattern = buildSearchPattern({ query, caseSensitive, wholeWord: entireWord, regex: false });
    return findHits(text, pageIndex + 1, pattern).map(({ index, match }) => ({
      index: engineLength(text.slice(0, index)),
      length: engineLength(match),
    }));
  }

  async start(options: FindOptions, proxy: PDFDocumentProxy | null | undefined): Promise<void> {
    const { target = null, keepPlace = false, again = false } = options;
    if (keepPlace && this.state && this.highlightMatches) return;
    if (target && proxy) {
      const text = await getPageText(proxy, target.page).catch(() => '');
      this.targetPosition = engineLength(text.slice(0, target.index));
      this.showPage(target.page);
    }
    this.target = target;
    this.keepPlace = keepPlace;
    // The engine passes over a repeated search while it waits for a page's text, except for that of the first page.
    const waitsFor = this._resumePageIdx as unknown as number | null;
    const { query } = (this.state ?? {}) as { query?: string };
    if (again && waitsFor === 0 && query === options.query) return;
    const next = this._offset as unknown as Place;
    // Nothing is chosen yet: the first match is the one nearest to what the person looks at.
    if (again && next.matchIdx === null) next.pageIdx = this.pages.page - 1;
    this.eventBus.dispatch('find', {
      source: this.container,
      type: again ? 'again' : '',
      query: options.query,
      caseSensitive: options.caseSensitive ?? false,
      entireWord: options.entireWord ?? false,
      highlightAll: true,
      findPrevious: options.previous ?? false,
      matchDiacritics: options.matchDiacritics ?? false,
    });
    // Until the pages are there, requests wait in a row, and a repeated search before this one would use up its mark.
    if (again) return;
    await this._firstPageCapability.promise;
    this._dirtyMatch = true;
  }

  /**
   * A page with its text in place is scrolled straight to the match, without a jump to its top. After zooming or turning,
   * pages out of sight keep their old text hidden.
   */
  private showPage(page: number): void {
    const element = this.container.querySelector(`.page[data-page-number="${page}"]`);
    if (!element?.querySelector('.textLayer:not([hidden]) .endOfContent')) this.pages.page = page;
  }

  /** The engine has chosen a match, and reports it before it goes there. */
  private settle({ state, matchesCount }: FindEvent): void {
    const { target, keepPlace } = this;
    if (state === PENDING || (!target && !keepPlace)) return;
    this.target = null;
    this.keepPlace = false;
    const next = this._offset as unknown as Place;
    const isOnPage = target && !target.isTyped && this._selected.pageIdx === target.page - 1;
    const matches = isOnPage && this._pageMatches[target.page - 1];
    if (matches) {
      const distances = matches.map((position) => Math.abs(position - this.targetPosition));
      const wanted = distances.indexOf(Math.min(...distances));
      matchesCount.current += wanted - this._selected.matchIdx;
      this._selected.matchIdx = wanted;
      next.matchIdx = wanted;
      return;
    }
    // Marks only. The engine finds some matches differently than the list does, and must not lead to another page.
    this._selected = { ...NONE };
    next.matchIdx = null;
    Object.assign(matchesCount, { current: 0, total: 0 });
    if (target) this.pages.page = target.page;
  }

  override scrollMatchIntoView(match: { element?: HTMLElement | null; pageIndex?: number; matchIndex?: number }): void {
    const { pageIdx, matchIdx } = this._selected;
    if (!this._scrollMatches || !match.element || match.pageIndex !== pageIdx || match.matchIndex !== matchIdx) return;
    this._scrollMatches = false;
    scrollToMatch(this.container, match.element);
  }
}
