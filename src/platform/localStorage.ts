/**
 * Small texts that survive a restart. Each entry's name and form is given where it is written. In Node,
 * where the logic runs under test, the entries live in memory.
 */
const memory = new Map<string, string>();

const inMemory = {
  getItem: (key: string) => memory.get(key) ?? null,
  setItem: (key: string, value: string) => void memory.set(key, value),
  removeItem: (key: string) => void memory.delete(key),
  clear: () => memory.clear(),
  keys: () => [...memory.keys()],
};

const inBrowser = () => {
  const entries = window.localStorage;
  return {
    getItem: (key: string) => entries.getItem(key),
    setItem: (key: string, value: string) => entries.setItem(key, value),
    removeItem: (key: string) => entries.removeItem(key),
    clear: () => entries.clear(),
    keys: () => Object.keys(entries),
  };
};

export const localEntries = typeof window === 'undefined' ? inMemory : inBrowser();
