/**
 * An event that one module raises, and to which other modules listen. So the first module need not import the others.
 */
interface Signal<Values extends readonly unknown[] = []> {
  listen(listener: (...values: Values) => unknown): void;
  /** Resolves when all listeners have finished. */
  raise(...values: Values): Promise<void>;
}

export function signal<Values extends readonly unknown[] = []>(): Signal<Values> {
  const listeners: ((...values: Values) => unknown)[] = [];
  return {
    listen: (listener) => void listeners.push(listener),
    raise: async (...values) => void (await Promise.all(listeners.map((listener) => listener(...values)))),
  };
}
