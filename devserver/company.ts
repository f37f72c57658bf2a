/**
 * The sample company: a server with realistic data. It answers all requests of the app and stores what the app saves.
 * Tests can order it through `/dev/...` to answer wrongly. `handle` works with Node's http server and with Vite.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createSample, type Sample, type SampleSize } from './data/sample.ts';
import { DevSwitches } from './devSwitches.ts';
import { breakOff, openToAllPages, readBody, readUrl, send, sendJson } from './httpMessages.ts';
import { pass } from './line.ts';
import { sendPage } from './pages.ts';
import { fault, Parameters } from './services/service.ts';
import { userOfSession } from './services/signIn.ts';
import { services } from './services/table.ts';

export interface CompanyOptions {
  readonly size: SampleSize;
  /** The day around which the surgeries are planned. Default: today. */
  readonly today?: Date;
  /** The address of the company's pictures and pages. Default: the address in each request. */
  readonly origin?: string;
}

export interface Company {
  /** The current data, for tests in the same process. A reset replaces this object. */
  readonly sample: Sample;
  /** Answers a request to one of the company's own paths. Returns false for any other path, without answering. */
  handle(request: IncomingMessage, response: ServerResponse): Promise<boolean>;
}

const servicePath = '/proxy';

export function createCompany({ size, today, origin: ownOrigin }: CompanyOptions): Company {
  let sample = createSample(size, today);
  const switches = new DevSwitches(() => {
    sample = createSample(size, today);
  });

  function answer(
    service: string,
    values: ConstructorParameters<typeof Parameters>[0],
    origin: string,
  ): unknown {
    const perform = Object.hasOwn(services, service) ? services[service] : undefined;
    if (!perform) return fault(`The sample company does not answer ${service}.`);
    const parameters = new Parameters(values);
    const user = userOfSession(sample, parameters.text('sessionId') || parameters.text('sessionID'));
    return perform(parameters, { sample, user, origin });
  }

  async function serve(request: IncomingMessage, response: ServerResponse, origin: string): Promise<void> {
    const body = await readBody(request);
    await pass(body.length);
    const form = new URLSearchParams(body);
    const { service, appVersion: _version, ...values } = JSON.parse(form.get('data') ?? '{}');
    switches.record(String(service), values);
    const ordered = switches.takeReply(service);
    if (ordered?.delay) await new Promise((resolve) => setTimeout(resolve, 1000 * ordered.delay));
    if (ordered?.drop === 'before') return breakOff(response);
    if (ordered?.instead) {
      const { status, text } = ordered.instead;
      return send(response, status, 'application/json; charset=utf-8', text);
    }
    const reply = answer(service, values, origin);
    if (ordered?.drop === 'unseen') return void response.destroy();
    return ordered?.drop === 'after' ? breakOff(response) : sendJson(response, reply);
  }

  return {
    get sample() {
      return sample;
    },

    async handle(request, response) {
      const origin = ownOrigin ?? `http://${request.headers.host ?? '127.0.0.1'}`;
      const url = readUrl(request);
      const isOwn = url.pathname === servicePath || url.pathname.startsWith('/dev/');
      try {
        if (isOwn && request.method === 'OPTIONS') {
          response.writeHead(204, openToAllPages).end();
          return true;
        }
        if (url.pathname === servicePath && request.method === 'POST') {
          await serve(request, response, origin);
          return true;
        }
        if (url.pathname.startsWith('/dev/')) {
          await switches.handle(url.pathname, request, response, sample);
          return true;
        }
        return request.method === 'GET' && (await sendPage(url, response, sample));
      } catch (error) {
        // Ignore errors of requests that were not sent completely, because the page was closed.
        if (!request.complete) return true;
        // Print the error, so that developers do not look for a fault of the sample company in the app.
        console.error(`Sample company, ${request.method} ${url.pathname}:`, error);
        if (!response.headersSent) sendJson(response, fault(String(error)), 500);
        return true;
      }
    },
  };
}
