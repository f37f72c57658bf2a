/** Shows a picture on the whole screen. The user can move, zoom, turn and flip the picture. */
import { html, render, type TemplateResult } from 'lit-html';
import { showDialog } from '../../core/dialogs.ts';
import { decode, type Size } from '../../platform/pictures.ts';
import { icons } from '../icons.ts';

interface Point {
  readonly x: number;
  readonly y: number;
}

/** The position of the picture on the stage, which is the area between the buttons of the viewer. */
interface PhotoView {
  /** The distance from the centre of the stage to the centre of the picture. */
  readonly middle: Point;
  /** At 1, the whole picture fits on the stage. */
  readonly zoom: number;
  /** The number of quarter turns, clockwise. */
  readonly turns: number;
  /** -1 if the picture is flipped horizontally. */
  readonly across: 1 | -1;
  readonly upright: 1 | -1;
}

const centre: Point = { x: 0, y: 0 };
export const wholePicture: PhotoView = { middle: centre, zoom: 1, turns: 0, across: 1, upright: 1 };

const smallestZoom = 0.1;
const largestZoom = 20;
const step = 1.5;

const asTurned = ({ width, height }: Size, turns: number): Size =>
  turns % 2 === 0 ? { width, height } : { width: height, height: width };

function fittingScale(picture: Size, stage: Size, turns: number): number {
  const { width, height } = asTurned(picture, turns);
  return Math.min(stage.width / width, stage.height / height);
}

/** Zooms the picture, while the part under `point` keeps its place. */
export function zoomBy(view: PhotoView, factor: number, point: Point = centre): PhotoView {
  const zoom = Math.min(largestZoom, Math.max(smallestZoom, view.zoom * factor));
  const change = zoom / view.zoom;
  const move = (axis: 'x' | 'y') => point[axis] + (view.middle[axis] - point[axis]) * change;
  return { ...view, zoom, middle: { x: move('x'), y: move('y') } };
}

/** A flipped picture must be turned in the opposite direction. */
export function turnBy(view: PhotoView, quarters: 1 | -1): PhotoView {
  const turns = view.turns + quarters * view.across * view.upright;
  return { ...view, zoom: 1, middle: centre, turns };
}

/** Moves a large picture so that no edge of the stage stays empty, and a small picture to the centre. */
export function keepOnStage(view: PhotoView, picture: Size, stage: Size): PhotoView {
  const { width, height } = asTurned(picture, view.turns);
  const scale = fittingScale(picture, stage, view.turns) * view.zoom;
  const limit = (place: number, shown: number, room: number) => {
    const free = Math.max(0, (shown - room) / 2);
    return Math.min(free, Math.max(-free, place));
  };
  return {
    ...view,
    middle: {
      x: limit(view.middle.x, width * scale, stage.width),
      y: limit(view.middle.y, height * scale, stage.height),
    },
  };
}

const middleOf = (points: readonly Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
});

const spreadOf = ([first, second]: readonly Point[]) =>
  first && second ? Math.hypot(first.x - second.x, first.y - second.y) : 1;

/** Calls `move` while fingers move on the stage. One finger moves the picture, and two fingers also zoom. */
function follow(stage: HTMLElement, move: (from: readonly Point[], to: readonly Point[]) => void): void {
  const fingers = new Map<number, Point>();
  const place = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top, width, height } = stage.getBoundingClientRect();
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
  };
  stage.addEventListener('pointerdown', (event) => {
    stage.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, place(event));
  });
  stage.addEventListener('pointermove', (event) => {
    if (!fingers.has(event.pointerId)) return;
    const from = [...fingers.values()];
    fingers.set(event.pointerId, place(event));
    move(from, [...fingers.values()]);
  });
  const lift = ({ pointerId }: PointerEvent) => fingers.delete(pointerId);
  stage.addEventListener('pointerup', lift);
  stage.addEventListener('pointercancel', lift);
}

/** A button that closes the viewer. */
interface ViewerButton {
  readonly id: string;
  readonly value: string;
  readonly text: string;
}

/** Returns the value of the button that closes the viewer. Rejects if the picture cannot be read. */
export async function showViewerFull(url: string, buttons: readonly ViewerButton[]): Promise<string> {
  const picture = await decode(url);
  picture.alt = '';
  picture.draggable = false;
  const size = { width: picture.naturalWidth, height: picture.naturalHeight };
  const dialog = document.createElement('dialog');
  let view = wholePicture;

  const tool = (name: string, icon: unknown, change: () => PhotoView): TemplateResult =>
    html`<button type="button" aria-label=${name} title=${name} @click=${() => show(change())}>${icon}</button>`;
  render(
    html`<form method="dialog" class="viewerBar">
        ${buttons.map(({ id, value, text }) => html`<button id=${id} value=${value}>${text}</button>`)}
      </form>
      <div class="viewerStage">${picture}</div>
      <div class="viewerBar">
        ${tool('Zoom in', icons.zoomIn, () => zoomBy(view, step))}
        ${tool('Zoom out', icons.zoomOut, () => zoomBy(view, 1 / step))}
        ${tool('Actual size (1:1)', '1:1', () => zoomBy(view, 1 / (fittingScale(size, room(), view.turns) * view.zoom)))}
        ${tool('Reset', icons.wholePicture, () => wholePicture)}
        ${tool('Rotate left', icons.turnLeft, () => turnBy(view, -1))}
        ${tool('Rotate right', icons.turnRight, () => turnBy(view, 1))}
        ${tool('Flip horizontally', icons.flipSideways, () => ({ ...view, across: view.across === 1 ? -1 : 1 }))}
        ${tool('Flip vertically', icons.flipOver, () => ({ ...view, upright: view.upright === 1 ? -1 : 1 }))}
      </div>`,
    dialog,
  );
  const stage = dialog.querySelector<HTMLElement>('.viewerStage') ?? dialog;
  const room = (): Size => ({ width: stage.clientWidth, height: stage.clientHeight });

  function show(next: PhotoView): void {
    view = keepOnStage(next, size, room());
    const { middle, zoom, turns, across, upright } = view;
    const scale = fittingScale(size, room(), turns) * zoom;
    picture.style.transform = `translate(-50%, -50%) translate(${middle.x}px, ${middle.y}px)
      scale(${scale * across}, ${scale * upright}) rotate(${turns * 90}deg)`;
  }

  follow(stage, (from, to) => {
    const [start, end] = [middleOf(from), middleOf(to)];
    const zoomed = zoomBy(view, spreadOf(to) / spreadOf(from), start);
    const { x, y } = zoomed.middle;
    show({ ...zoomed, middle: { x: x + end.x - start.x, y: y + end.y - start.y } });
  });
  stage.addEventListener('wheel', ({ deltaY }) => show(zoomBy(view, deltaY < 0 ? 1.1 : 1 / 1.1)), {
    passive: true,
  });
  // Draw the picture again when the stage changes its size, for example because the phone is turned.
  const observer = new ResizeObserver(() => show(view));
  observer.observe(stage);
  try {
    return await showDialog(dialog, 'viewer');
  } finally {
    observer.disconnect();
  }
}
