/** Sends requests to the sample company as the app does, with each single value as a text. */
import { vi } from 'vitest';
import { type RunningCompany, type ServeOptions, serve } from '../../devserver/serve.ts';

type Values = Record<string, string | readonly (string | number)[]>;

/** A reply, or a part of a reply. */
// biome-ignore lint/suspicious/noExplicitAny: the tests check the fields of a reply, so they must not rely on a type
export type Reply = any;

export interface Client extends RunningCompany {
  call(service: string, values?: Values): Promise<Reply>;
  /** Uses one of the `/dev/` switches, for example `/dev/reply`. */
  dev(name: string, order?: unknown): Promise<void>;
  requests(): Promise<{ service: string; parameters: Record<string, string> }[]>;
}

export async function openClient(options: Partial<ServeOptions> = {}): Promise<Client> {
  const running = await serve({ port: 0, ...options });
  const post = async (path: string, body: BodyInit) =>
    fetch(`${running.url}${path}`, { method: 'POST', body });
  let sessionId = '0';
  const client: Client = {
    ...running,
    async call(service, values = {}) {
      const data = {
        service,
        customer: 'north',
        sessionId,
        sessionID: sessionId,
        ...values,
        appVersion: '23.10.0',
      };
      const response = await post('/proxy', new URLSearchParams({ data: JSON.stringify(data) }));
      return response.json();
    },
    async dev(name, order = {}) {
      const response = await post(`/dev/${name}`, JSON.stringify(order));
      if (!response.ok) throw new Error(await response.text());
    },
    async requests() {
      return (await fetch(`${running.url}/dev/requests`)).json();
    },
  };
  const user = await client.call('login', { username: 'rep7~1027', password: 'Secret12' });
  sessionId = user.sessionId;
  return client;
}

/**
 * Starts a sample company to which the app's own code sends its requests. Their URL is empty, because the tests are
 * built without a server address.
 */
export async function openCompany(): Promise<Client> {
  const company = await openClient();
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (url: string, options: RequestInit) =>
    fetch(new URL(url || '/proxy', company.url), options),
  );
  return company;
}
