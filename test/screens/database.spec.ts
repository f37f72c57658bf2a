/*
 * Imports the database modules into nearly empty pages and calls them there, without loading the
 * app around them. The pages of one test share a browser context, so a later page finds the files
 * that a closed page has left. To create special conditions, a test changes a module's code on its
 * way to the page, which must be set up before the page imports it. `writeUntilHalfway` leaves an
 * unfinished transaction behind, and `countNotes`, called in a later page, shows what has
 * survived.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';

/** Opens an empty page at the app's address, so that the test opens the databases itself. */
async function emptyPage(context: BrowserContext): Promise<Page> {
  await context.route('**/empty', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<title>-</title>' }),
  );
  const page = await context.newPage();
  await page.goto('/empty');
  return page;
}

/** Returns the number of notes, and the text of one note. */
async function countNotes(page: Page): Promise<unknown> {
  return page.evaluate(async () => {
    // The browser resolves this path against the page's address, `/empty`, where the surplus `../`
    // have no effect: it loads `/src/database/customerDatabase.ts`.
    const { createCustomer } = await import('../../src/database/customerDatabase.ts');
    const { executeReader } = await import('../../src/database/commands.ts');
    await createCustomer('north');
    // Without GROUP BY, the query returns one row even for an empty table: `{ notes: 0, text: null
    // }`.
    const [count] = await executeReader(
      'customer',
      'SELECT count(*) AS notes, max(notes) AS text FROM caseNotes',
    );
    return count;
  });
}

/** Stores one note. Then starts to store 100,000 notes in one transaction, and returns before it ends. */
async function writeUntilHalfway(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { createCustomer } = await import('../../src/database/customerDatabase.ts');
    const { executeNonQuery, executeNonQueryMultiple } = await import('../../src/database/commands.ts');
    await createCustomer('north');
    // With a small cache, SQLite writes a part of the unfinished transaction into the files.
    await executeNonQuery('customer', 'PRAGMA cache_size = -2000');
    const insert = 'INSERT OR REPLACE INTO caseNotes (userId, noteId, caseId, notes) VALUES (7, ?, 1, ?)';
    // This note is awaited, so it is complete before the long list starts. The list begins with
    // the same note number, 1.
    await executeNonQueryMultiple('customer', insert, [{ noteId: 1 }], [], ['noteId'], ['kept secret']);
    const rows = Array.from({ length: 100_000 }, (_, index) => ({ noteId: index + 1 }));
    await new Promise<void>((resolve) => {
      // Supplies the text for each row. The call for index 15,000 ends the wait: the earlier texts
      // then come to 15,000 × 260 = 3.9 million characters, more than the cache of 2,000 KiB.
      const text = (_: unknown, index: number) => {
        if (index === 15_000) resolve();
        return 'half written '.repeat(20);
      };
      // Not awaited, because the caller must be able to close the page while this still runs.
      void executeNonQueryMultiple('customer', insert, rows, [], ['noteId'], [text]);
    });
  });
}

test('stores nothing of a list if the page is closed halfway, and writes only encrypted files', async ({
  context,
}) => {
  const page = await emptyPage(context);
  await writeUntilHalfway(page);
  await page.close();

  const next = await emptyPage(context);
  // Read the files before `countNotes` opens the databases in this page, because open databases
  // lock them.
  const readable = await next.evaluate(async () => {
    const root = await navigator.storage.getDirectory();
    const pool = await (await root.getDirectoryHandle('.trelvo')).getDirectoryHandle('.opaque');
    let all = '';
    for await (const handle of pool.values()) {
      // This decoder makes one character of each byte, so `size` counts bytes, and plain text is
      // found at any position.
      all += new TextDecoder('latin1').decode(
        await (await (handle as FileSystemFileHandle).getFile()).arrayBuffer(),
      );
    }
    return {
      size: all.length,
      texts: ['SQLite format', 'caseNotes', 'secret', 'written'].filter((text) => all.includes(text)),
    };
  });
  // Without this check, missing or empty files would pass the search for readable texts too.
  expect(readable.size).toBeGreaterThan(1_000_000);
  expect(readable.texts).toEqual([]);
  expect(await countNotes(next)).toEqual({ notes: 1, text: 'kept secret' });
});

const start = (page: Page) =>
  page.evaluate(async () => (await import('../../src/database/start.ts')).startDatabases());

test('keeps the data while a build with another passphrase runs, also after an interrupted transaction', async ({
  context,
}) => {
  const first = await emptyPage(context);
  // A new device also reports "wiped", although it had no data to lose.
  expect(await start(first)).toBe('wiped');
  await writeUntilHalfway(first);
  await first.close();

  const readSetting = 'text(import.meta.env.VITE_DATABASE_PASSPHRASE)';
  await context.route('**/core/buildSettings.ts*', async (route) => {
    const response = await route.fetch();
    const code = await response.text();
    // `replace` changes nothing if it does not find the text, so the test would go on with the
    // same passphrase.
    expect(code).toContain(readSetting);
    await route.fulfill({ response, body: code.replace(readSetting, '"other"') });
  });
  const wrong = await emptyPage(context);
  expect(await start(wrong)).toBe('wiped');
  await expect(wrong.getByRole('alertdialog')).toContainText('call your company');
  expect(await countNotes(wrong)).toEqual({ notes: 0, text: null });
  // Close this page first, because a second page cannot open the databases while they are in use.
  await wrong.close();

  await context.unroute('**/core/buildSettings.ts*');
  expect(await countNotes(await emptyPage(context))).toEqual({ notes: 1, text: 'kept secret' });
});

test('does not open the databases in a second tab until the first tab is closed', async ({ context }) => {
  const first = await emptyPage(context);
  expect(await start(first)).toBe('wiped');
  const second = await emptyPage(context);
  expect(await start(second)).toBe('openElsewhere');
  await first.close();
  // The reload discards the modules that have already answered "openElsewhere". The next result is
  // "ready", not "wiped", because the first tab has created the databases.
  await second.reload();
  expect(await start(second)).toBe('ready');
});

test('opens the databases in only one of two tabs that start together', async ({ context }) => {
  const tabs = [await emptyPage(context), await emptyPage(context)];
  const outcomes = await Promise.all(tabs.map(start));
  // Either tab can win, so the outcomes are sorted before they are compared.
  expect(outcomes.sort()).toEqual(['openElsewhere', 'wiped']);
});

/**
 * Puts `code` before the worker's own statements. Modules that the worker imports still run
 * earlier. Call this before a page starts the worker.
 */
async function beginWorkerWith(context: BrowserContext, code: string): Promise<void> {
  await context.route('**/database/worker.ts*', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: code + (await response.text()) });
  });
}

test('tells the user if the databases cannot be opened because the window is private', async ({
  context,
}) => {
  const refuse = `navigator.storage.getDirectory = () => Promise.reject(new DOMException('No.', 'UnknownError'));`;
  await beginWorkerWith(context, refuse);
  const page = await emptyPage(context);
  expect(await start(page)).toBe('unreadable');
  await expect(page.getByRole('alertdialog')).toContainText('private window');
});

/**
 * Runs in the database worker, and closes its files, as a phone does while the app is in the background. The test sends
 * the name of the first operation that fails.
 */
const losingFiles = `
  new BroadcastChannel('lose files').onmessage = ({ data }) => {
    const files = FileSystemSyncAccessHandle.prototype;
    const lose = () => {
      for (const name of ['read', 'write', 'flush', 'truncate']) files[name] = fail;
    };
    const fail = () => {
      lose();
      throw new DOMException('Closed.', 'InvalidStateError');
    };
    files[data] = fail;
  };
`;

test('opens the files again if the phone has closed them in the background, and stores nothing twice', async ({
  context,
}) => {
  await beginWorkerWith(context, losingFiles);
  const page = await emptyPage(context);
  const counts = await page.evaluate(async () => {
    const { createCustomer } = await import('../../src/database/customerDatabase.ts');
    const { executeReader, executeTransaction } = await import('../../src/database/commands.ts');
    const { callEngine } = await import('../../src/database/connection.ts');
    const loseFiles = async (from: string) => {
      // The replaced methods stay broken for as long as this worker lives, so only a new worker
      // can use the files again. The route adds the same listener to that one too.
      new BroadcastChannel('lose files').postMessage(from);
      // The worker does not confirm the message, so this gives it time to replace the method.
      await new Promise((resolve) => setTimeout(resolve, 200));
    };
    const sql = "INSERT INTO usage (userId, caseId, catalog) VALUES (7, 1, 'A')";
    const count = async () =>
      (await executeReader('customer', 'SELECT count(*) AS count FROM usage'))[0]?.count;
    await createCustomer('north');
    const counts: unknown[] = [];
    // If "flush" fails, the file already contains the whole transaction, but SQLite reports an error.
    for (const from of ['read', 'write', 'flush']) {
      await loseFiles(from);
      // Frees the cached pages, so that the next statement has to read from the file. Otherwise a
      // failing "read" could go unnoticed.
      await callEngine('run', 'customer', 'PRAGMA shrink_memory', []);
      await executeTransaction('customer', [{ sql }]);
      counts.push(await count());
    }
    return counts;
  });
  // Each round adds one row. If the transaction were repeated after the failed "flush", the last
  // count would be 4.
  expect(counts).toEqual([1, 2, 3]);
});
