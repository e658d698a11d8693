/** What can be done with the selected image, in a bar beside its box. */

import {
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignStartHorizontal,
  AlignStartVertical,
  Crop,
  LayoutGrid,
  type LucideIcon,
  Replace,
  RotateCcw,
  RotateCw,
  Trash2,
} from 'lucide-react';
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import type { ImagePlacement } from '../../pdf/content/image-placements.ts';
import type { Matrix } from '../../pdf/geometry/matrix.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuTrigger } from '../../ui/controls/menu.tsx';
import { shiftInside } from '../../viewer/overlays/keep-in-view.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import {
  alignFrame,
  alignmentBox,
  IMAGE_ALIGNMENTS,
  type ImageAlignment,
  isAxisAligned,
  rotateFrame,
  type ScreenBox,
} from './image-geometry.ts';
import type { PageImages } from './use-page-images.ts';

const ALIGNMENT_ICONS: Record<ImageAlignment, LucideIcon> = {
  left: AlignStartVertical,
  center: AlignCenterVertical,
  right: AlignEndVertical,
  top: AlignStartHorizontal,
  middle: AlignCenterHorizontal,
  bottom: AlignEndHorizontal,
};

interface BarBesideProps {
  viewId: string;
  /** In the scrolled content of the view. */
  box: ScreenBox;
  label: string;
  children: ReactNode;
}

/** Pixels between a box and its bar. */
const GAP = 12;

/** Above the box where there is room, else below it, else over it; always inside what is visible. */
export function BarBeside({ viewId, box, label, children }: BarBesideProps) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const bar = ref.current;
    const container = getViewer(viewId)?.container;
    if (!bar || !container) return;
    const place = () => {
      const { offsetWidth: width, offsetHeight: height } = bar;
      const [top, bottom] = [container.scrollTop + GAP, container.scrollTop + container.clientHeight - height - GAP];
      const above = box.top - height - GAP;
      const below = box.top + box.height + GAP;
      const wanted = above >= top ? above : below <= bottom ? below : top;
      const left = box.left + box.width / 2 - width / 2 - container.scrollLeft;
      bar.style.top = `${Math.min(wanted, Math.max(bottom, above))}px`;
      bar.style.left = `${left + shiftInside(left, left + width, 0, container.clientWidth) + container.scrollLeft}px`;
    };
    place();
    container.addEventListener('scroll', place, { passive: true });
    return () => container.removeEventListener('scroll', place);
  });
  return (
    <div
      ref={ref}
      role="toolbar"
      aria-label={label}
      onPointerDown={(event) => event.stopPropagation()}
      // The focus stays on the image, for the next key.
      onMouseDown={(event) => event.preventDefault()}
      className="pv-image-control absolute z-1 flex w-max items-center gap-0.5 rounded-full border border-line bg-surface p-1 text-ink shadow-pop"
    >
      {children}
    </div>
  );
}

interface ImageToolbarProps {
  viewId: string;
  /** 1-based. */
  page: number;
  image: ImagePlacement;
  box: ScreenBox;
  /** Degrees by which the page is seen turned. */
  turn: number;
  pageImages: PageImages;
  /** The image's box, which the arrow keys move. */
  boxRef: RefObject<HTMLElement | null>;
  reframe: (label: string, frame: Matrix) => void;
  onCrop: () => void;
  onDelete: () => void;
}

export function ImageToolbar(props: ImageToolbarProps) {
  const { viewId, page, image, box, turn, pageImages, boxRef, reframe, onCrop, onDelete } = props;
  const canCrop = isAxisAligned(image.matrix);
  const latest = useRef(image);
  useLayoutEffect(() => {
    latest.current = image;
  });

  const align = async (how: ImageAlignment) => {
    const pdfPage = getPageView(getViewer(viewId), page)?.pdfPage;
    if (!pdfPage) return;
    const area = alignmentBox(await pageTextItems(pdfPage), pdfPage.view, turn);
    reframe('Bild ausrichten', alignFrame(image.frame, area, how, turn));
  };

  const replace = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['image'] });
    if (!picked) return;
    // An undo or the replacement before may have ended only while the file was being chosen.
    pageImages.edit(latest.current, 'Bild ersetzen', { replacement: picked.file });
  };

  const button = (label: string, Icon: LucideIcon, onClick: () => void, disabled = false) => (
    <IconButton label={label} tooltipSide="top" styleClass="rounded-full" onClick={onClick} disabled={disabled}>
      <Icon aria-hidden />
    </IconButton>
  );
  return (
    <BarBeside viewId={viewId} box={box} label="Bild">
      {button('Nach links drehen', RotateCcw, () => reframe('Bild drehen', rotateFrame(image.frame, 90)))}
      {button('Nach rechts drehen', RotateCw, () => reframe('Bild drehen', rotateFrame(image.frame, -90)))}
      {button(canCrop ? 'Zuschneiden' : 'Zuschneiden geht bei schräg gestellten Bildern nicht', Crop, onCrop, !canCrop)}
      <Menu>
        <MenuTrigger>
          <IconButton label="Ausrichten" tooltipSide="top" styleClass="rounded-full">
            <LayoutGrid aria-hidden />
          </IconButton>
        </MenuTrigger>
        <MenuContent align="center" finalFocus={boxRef}>
          {IMAGE_ALIGNMENTS.map(({ value, label }) => {
            const Icon = ALIGNMENT_ICONS[value];
            return (
              <MenuItem key={value} icon={<Icon />} onSelect={() => void align(value)}>
                {label}
              </MenuItem>
            );
          })}
        </MenuContent>
      </Menu>
      {button('Bild ersetzen', Replace, () => void replace())}
      {button('Bild löschen', Trash2, onDelete)}
    </BarBeside>
  );
}
