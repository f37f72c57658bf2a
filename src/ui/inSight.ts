/**
 * Draws the parts of a long list only while they are in sight, or nearly so. Outside a part is empty and keeps its
 * room, so a list of thousands of rows costs no more than one of a few dozen.
 */
import { noChange, nothing, render } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import type { ElementPart } from 'lit-html/directive.js';

/** Drawn ahead of the finger, above and below. */
const margin = '800px 0px';

/** What a row takes in parts of each class, as far as is known. */
const rowHeights = new Map<string, number>();

/**
 * What stands in the place of rows that are not drawn. As a height of the part itself it would keep the browser from
 * holding on to what the user looks at while the rows above get their true heights.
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
    // A page that is not shown has no measures, and comes back as it was.
    if (boundingClientRect.width > 0) parts.get(target)?.move(isIntersecting, boundingClientRect.height);
  }
}

/** The margin counts only for an observer that belongs to the scrolling element. */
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
    // Whoever scrolls by keys would get no further without the focus, and what is being typed would lose its field.
    if (!isInSight && this.element.contains(document.activeElement)) return;
    this.isDrawn = isInSight;
    if (!isInSight) rowHeights.set(this.element.className, height / this.count);
    render(isInSight ? this.draw() : room(this.element, height), this.element);
  }

  override reconnected(): void {
    const { element } = this;
    if (!element) return;
    parts.set(element, this);
    // It is not in the document before the whole page is drawn.
    queueMicrotask(() => {
      this.observer = observerOf(element);
      this.observer?.observe(element);
    });
  }

  override disconnected(): void {
    if (this.element) this.observer?.unobserve(this.element);
  }
}

/** For the element that holds so many rows and nothing else: `<ul ${inSight(rows.length, () => rows.map(row))}></ul>`. */
export const inSight = directive(InSight);
