/**
 * One wrapper a service: `methods.getCaseNotes({ customer, sessionId, caseId })`. The values are sent in the
 * order of the service's parameters. A caller who cannot wait long adds a time limit in milliseconds; `signal` ends the
 * request as if its answer had been lost.
 */
import { buildSettings } from '../core/buildSettings.ts';
import { invokeMethod, type Reply, type ServiceRequest } from '../core/requests.ts';
import { device } from '../platform/device.ts';
import { noteWork } from '../platform/hiddenWork.ts';
import { watchSleep } from '../platform/sleep.ts';
import { type ServiceName, services } from './services.ts';

type ServiceValue = string | number | boolean | null | undefined | readonly (string | number)[];

type Parameter<Name extends ServiceName> = (typeof services)[Name][number];

/** Nobody asks for a part of the catalog, and what is left out is not sent. */
type LeftOut = 'lastCatDownloaded';

export type ServiceValues<Name extends ServiceName> = Readonly<
  Record<Exclude<Parameter<Name>, LeftOut>, ServiceValue>
> & { readonly signal?: AbortSignal | undefined };

type Methods = {
  readonly [Name in ServiceName]: (values: ServiceValues<Name>, timeLimit?: number) => Promise<Reply>;
};

/** A build that is released talks to the production server, whatever it runs on. */
const release = { prod: true };

function chooseEndpoint(prod: boolean, platform: string, page: { port: string; hostname: string }) {
  if (prod) return buildSettings.productionProxy;
  const testPage = page.port === '8081' || page.hostname === buildSettings.testWebHost;
  return platform === 'PC' && !testPage ? buildSettings.developmentProxy : buildSettings.testProxy;
}

/** Where every request goes. */
export const proxyUrl = chooseEndpoint(
  release.prod,
  device.platform,
  globalThis.location ?? { port: '', hostname: '' },
);

/** The server reads every single value as text, also "null" and "undefined"; only lists keep their numbers. */
function encodeValue(value: ServiceValue): string | (string | number)[] {
  return Array.isArray(value) ? [...value] : String(value);
}

function processMethod(service: ServiceName, values: Readonly<Record<string, ServiceValue>>): ServiceRequest {
  const request: Record<string, unknown> = { service };
  for (const name of services[service]) {
    if (name in values) request[name] = encodeValue(values[name]);
  }
  return { name: service, parameters: JSON.stringify(request), url: proxyUrl };
}

/** These only read. The two forms are also mailed, once for each time that they are asked for. */
const isRead = (service: string) => service.startsWith('get') && !service.startsWith('getCasePDF');

/** What a phone has broken off is asked again, where that does no harm, unless the caller cannot wait long anyway. */
async function send(request: ServiceRequest, timeLimit?: number, signal?: AbortSignal): Promise<Reply> {
  const end = noteWork();
  const isOverSleep = watchSleep();
  try {
    const reply = await invokeMethod(request, timeLimit, signal);
    const isToBeAsked = reply.isSilent && timeLimit === undefined && !signal?.aborted && isRead(request.name);
    return isToBeAsked && (await isOverSleep()) ? await invokeMethod(request, timeLimit, signal) : reply;
  } finally {
    end();
  }
}

export const methods = Object.fromEntries(
  Object.keys(services).map((name) => [
    name,
    ({ signal, ...values }: ServiceValues<never>, timeLimit?: number) =>
      send(processMethod(name as ServiceName, values), timeLimit, signal),
  ]),
) as unknown as Methods;
