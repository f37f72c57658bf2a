/**
 * Stores small texts that must survive a restart of the app. The file that writes an entry explains its name and
 * format. In Node, where the tests run the logic, the entries are kept in memory.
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
