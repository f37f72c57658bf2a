/**
 * Keeps long lists fast by drawing only the parts that are visible or nearly visible. Other parts are empty and keep
 * their height.
 */
import { noChange, nothing, render } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import type { ElementPart } from 'lit-html/directive.js';

/** Parts are drawn when they are this close to the visible area. */
const margin = '800px 0px';

/** The average height of a row in pixels. The keys are the CSS classes of the elements that contain the rows. */
const rowHeights = new Map<string, number>();

/**
 * Returns an empty element with the height of the rows that are not drawn. Do not set this height on the surrounding
 * list instead, because the visible rows would jump whenever rows above them change their height.
 */
function room({ tagName }: HTMLElement, height: number): HTMLElement {
  const element = document.createElement(tagName === 'UL' ? 'li' : 'div');
  element.style.height = `${height}px`;
  element.ariaHidden = 'true';
  return element;
}

const parts = new WeakMap<Element, InSight>();
const observers = new WeakMap<Element, IntersectionObserver>();

function follow(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, boundingClientRect } of entries) {
    // Parts of a hidden page have no size, and stay as they are until the page opens again.
    if (boundingClientRect.width > 0) parts.get(target)?.move(isIntersecting, boundingClientRect.height);
  }
}

/** Each scrolling element needs its own observer, because `rootMargin` works only if `root` is that element. */
function observerOf(element: Element): IntersectionObserver | undefined {
  const root = element.closest('.content');
  if (!root) return undefined;
  const observer = observers.get(root) ?? new IntersectionObserver(follow, { root, rootMargin: margin });
  observers.set(root, observer);
  return observer;
}

class InSight extends AsyncDirective {
  private element: HTMLElement | undefined;
  private observer: IntersectionObserver | undefined;
  private isDrawn = false;
  private count = 0;
  private draw: () => unknown = () => nothing;

  render(_count: number, _draw: () => unknown): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [count, draw]: [number, () => unknown]): unknown {
    if (!this.element) {
      this.element = element as HTMLElement;
      this.reconnected();
    }
    const isOther = count !== this.count;
    this.count = count;
    this.draw = draw;
    if (this.isDrawn) render(draw(), this.element);
    else if (isOther) {
      const rowHeight = rowHeights.get(this.element.className) ?? 130;
      render(room(this.element, count * rowHeight), this.element);
    }
    return noChange;
  }

  move(isInSight: boolean, height: number): void {
    if (!this.element || isInSight === this.isDrawn) return;
    // Keep the rows of a part that has the focus. Otherwise arrow keys would not scroll, and a field would disappear
    // while the user types.
    if (!isInSight && this.element.contains(document.activeElement)) return;
    this.isDrawn = isInSight;
    if (!isInSight) rowHeights.set(this.element.className, height / this.count);
    render(isInSight ? this.draw() : room(this.element, height), this.element);
  }

  override reconnected(): void {
    const { element } = this;
    if (!element) return;
    parts.set(element, this);
    // Wait, because the element is not in the document until the page is drawn.
    queueMicrotask(() => {
      this.observer = observerOf(element);
      this.observer?.observe(element);
    });
  }

  override disconnected(): void {
    if (this.element) this.observer?.unobserve(this.element);
  }
}

/**
 * Draws the rows of an element only near the visible area: `<ul ${inSight(rows.length, () => rows.map(row))}></ul>`.
 * The element must have no other content.
 */
export const inSight = directive(InSight);
