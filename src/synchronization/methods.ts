/**
 * Contains one function for each service of the server, such as `methods.getCaseNotes`. `timeLimit`: the longest time
 * to wait for the answer, in milliseconds. `signal` cancels the request, which then ends as if its answer was lost.
 */
import { buildSettings } from '../core/buildSettings.ts';
import { invokeMethod, type Reply, type ServiceRequest } from '../core/requests.ts';
import { device } from '../platform/device.ts';
import { noteWork } from '../platform/hiddenWork.ts';
import { watchSleep } from '../platform/sleep.ts';
import { type ServiceName, services } from './services.ts';

type ServiceValue = string | number | boolean | null | undefined | readonly (string | number)[];

type Parameter<Name extends ServiceName> = (typeof services)[Name][number];

/** A parameter that is never sent, because the app always downloads the whole catalog. */
type LeftOut = 'lastCatDownloaded';

export type ServiceValues<Name extends ServiceName> = Readonly<
  Record<Exclude<Parameter<Name>, LeftOut>, ServiceValue>
> & { readonly signal?: AbortSignal | undefined };

type Methods = {
  readonly [Name in ServiceName]: (values: ServiceValues<Name>, timeLimit?: number) => Promise<Reply>;
};

/** `prod`: true if all platforms use the production server. */
const release = { prod: true };

function chooseEndpoint(prod: boolean, platform: string, page: { port: string; hostname: string }) {
  if (prod) return buildSettings.productionProxy;
  const testPage = page.port === '8081' || page.hostname === buildSettings.testWebHost;
  return platform === 'PC' && !testPage ? buildSettings.developmentProxy : buildSettings.testProxy;
}

export const proxyUrl = chooseEndpoint(
  release.prod,
  device.platform,
  globalThis.location ?? { port: '', hostname: '' },
);

/** Converts a value into the form that the server expects. All values except lists become texts, for example "null". */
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

/**
 * True if the request only reads data, so that it can be repeated. The services for the two PDF forms also send an
 * e-mail.
 */
const isRead = (service: string) => service.startsWith('get') && !service.startsWith('getCasePDF');

/**
 * If the phone has interrupted a request while the app was hidden, the request is sent again. Only requests that read
 * data and have no time limit are repeated.
 */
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
