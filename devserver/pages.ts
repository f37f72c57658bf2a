/** The files and pages that the company sends for a plain GET: labels, signatures, sign-on, and password reset. */
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import type { Sample } from './data/sample.ts';
import { send } from './httpMessages.ts';

const labelFile = /\/resource\/properties\/ApplicationResources_(\w+)\.properties$/;
const englishLabels = new URL('../src/bundle/ApplicationResources_en.properties', import.meta.url);

const signaturePath = /^\/signatures\/(\d+)\/(account|salesRep)\.png$/;

/** Returns the picture of a signature on a case or a count. The two never have the same id. */
function findSignature({ cases, countBatches }: Sample, id: number, side: string): Buffer | undefined {
  const signed = cases.get(id);
  const signature = side === 'account' ? signed?.accountSignature : signed?.salesRepSignature;
  return signature?.picture ?? countBatches.get(id)?.signatures[side];
}

async function sendLabels(locale: string, response: ServerResponse): Promise<void> {
  // Only the file for the language contains labels. The files for countries and customers change none of them.
  const text = locale === 'en' ? await readFile(englishLabels, 'utf8') : `# Nothing differs for ${locale}\n`;
  send(response, 200, 'text/plain; charset=utf-8', text);
}

function sendHtml(response: ServerResponse, title: string, body: string): void {
  const page = `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title>
<meta name="viewport" content="width=device-width">
<style>body{font:1.1rem system-ui;max-width:22rem;margin:3rem auto;padding:0 1rem}a{display:block;padding:.8rem 0}</style>
</head><body><h1>${title}</h1>${body}</body></html>`;
  send(response, 200, 'text/html; charset=utf-8', page);
}

/** Signs the user on again if the page remembers an earlier sign-on. The sign-out page uses `forgetUser`. */
const knowUser = `<script>
const [, user] = /signedOn=(\\w+)/.exec(document.cookie) ?? [];
if (user) location.replace('/signOn?user=' + user);
</script>`;
const forgetUser = `<script>document.cookie = 'signedOn=; path=/signOn; max-age=0';</script>`;

const nameClaim = 'http://schemas.xmlsoap.org/ws/2005/05/identity/claims/name';
const sessionSeconds = 3600;

/**
 * Shows that the user has signed on. The app sends this page the message "ssoLoginSuccess", and the page answers with
 * the result of the sign-on.
 */
function sendSignOnResult(response: ServerResponse, userName: string): void {
  const now = Math.floor(Date.now() / 1000);
  const result = {
    Attributes: { [nameClaim]: [`${userName}@northmark.example`] },
    AuthnInstant: now,
    Expire: now + sessionSeconds,
  };
  const script = `var ssoResponse = ${JSON.stringify(result)};
document.cookie = 'signedOn=${userName}; path=/signOn';
addEventListener('message', (event) => {
  if (event.data === 'ssoLoginSuccess') event.source.postMessage(ssoResponse, event.origin);
});`;
  sendHtml(response, 'Signed on', `<p>You can go back to Trelvo.</p><script>${script}</script>`);
}

/** Sends the page for this path. Returns false if the company has no such page. */
export async function sendPage(url: URL, response: ServerResponse, sample: Sample): Promise<boolean> {
  const locale = labelFile.exec(url.pathname)?.[1];
  if (locale) {
    await sendLabels(locale, response);
    return true;
  }
  if (url.pathname === '/do/resetPassword') {
    sendHtml(response, 'Reset password', '<p>Here the company sends its people a new password.</p>');
    return true;
  }
  const [, id, side] = signaturePath.exec(url.pathname) ?? [];
  if (side) {
    const picture = findSignature(sample, Number(id), side);
    if (picture) send(response, 200, 'image/png', picture);
    else send(response, 404, 'text/plain', 'No signature');
    return true;
  }
  if (url.pathname !== '/signOn') return false;
  const chosen = sample.users.find((user) => user.userName === url.searchParams.get('user'));
  if (url.searchParams.has('logout'))
    sendHtml(response, 'Signed out', `<p>You are signed out.</p>${forgetUser}`);
  else if (chosen) sendSignOnResult(response, chosen.userName);
  else {
    const links = sample.users.map(({ userName }) => `<a href="/signOn?user=${userName}">${userName}</a>`);
    sendHtml(response, 'Who are you?', links.join('') + knowUser);
  }
  return true;
}
