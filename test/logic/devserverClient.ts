/** Talks to the sample company as the app does: every single value is sent as a text. */
import { vi } from 'vitest';
import { type RunningCompany, type ServeOptions, serve } from '../../devserver/serve.ts';

type Values = Record<string, string | readonly (string | number)[]>;

/** A record of a reply, whose fields a test looks at one by one. */
// biome-ignore lint/suspicious/noExplicitAny: the tests check what the types of the app would take on trust
export type Reply = any;

export interface Client extends RunningCompany {
  call(service: string, values?: Values): Promise<Reply>;
  /** A request to one of the `/dev/` switches. */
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

/** For the code of the app itself: its requests reach the company too. The tests' build names no server. */
export async function openCompany(): Promise<Client> {
  const company = await openClient();
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (url: string, options: RequestInit) =>
    fetch(new URL(url || '/proxy', company.url), options),
  );
  return company;
}
