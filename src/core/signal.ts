/** Something that happens in one module and that others, which it does not know, want to hear of. */
interface Signal<Values extends readonly unknown[] = []> {
  listen(listener: (...values: Values) => unknown): void;
  /** Resolves when every listener has done its work. */
  raise(...values: Values): Promise<void>;
}

export function signal<Values extends readonly unknown[] = []>(): Signal<Values> {
  const listeners: ((...values: Values) => unknown)[] = [];
  return {
    listen: (listener) => void listeners.push(listener),
    raise: async (...values) => void (await Promise.all(listeners.map((listener) => listener(...values)))),
  };
}
