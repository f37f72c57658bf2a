/** Searches for physicians in the public registry, through the company's server. */
import { buildSettings } from '../../core/buildSettings.ts';
import { postRequest } from '../../core/requests.ts';
import { proxyUrl } from '../methods.ts';

export interface RegistrySearch {
  readonly number: string;
  readonly first_name: string;
  readonly last_name: string;
  readonly city: string;
  readonly state: string;
}

export interface RegisteredPhysician {
  /** The national provider identifier (NPI). */
  readonly number: string;
  readonly fullName: string;
  /** The first field of work in the registry, for example "Orthopaedic Surgery". */
  readonly field: string;
}

interface Entry {
  readonly number?: string | number | null;
  readonly basic?: { readonly first_name?: string | null; readonly last_name?: string | null } | null;
  readonly taxonomies?: readonly { readonly desc?: string | null }[] | null;
}

/** The time limit in milliseconds. It is short, because the user waits for the result. */
const timeLimit = 30_000;

function readEntry({ number, basic, taxonomies }: Entry): RegisteredPhysician[] {
  const { first_name, last_name } = basic ?? {};
  if (!number || !first_name || !last_name) return [];
  const fullName = `${last_name}, ${first_name}`;
  return [{ number: String(number), fullName, field: taxonomies?.[0]?.desc ?? '' }];
}

function byName(a: RegisteredPhysician, b: RegisteredPhysician): number {
  if (a.fullName === b.fullName) return 0;
  return a.fullName < b.fullName ? -1 : 1;
}

/** Returns undefined if no physicians match the search. Rejects if there is no answer. */
export async function searchRegistry(search: RegistrySearch): Promise<RegisteredPhysician[] | undefined> {
  const query = new URLSearchParams({
    number: search.number.trim(),
    first_name: search.first_name.trim(),
    last_name: search.last_name.trim(),
    city: search.city.trim(),
    state: search.state.trim(),
    limit: '200',
    address_purpose: '',
    version: '2.1',
  });
  const request = { service: 'getNPIData', path: `${buildSettings.physicianRegistry}?${query}` };
  // The server returns the registry's JSON as a text.
  const reply = JSON.parse(String(await postRequest(proxyUrl, request, timeLimit)));
  if (typeof reply !== 'object' || reply === null) throw new Error('The registry has sent no record.');
  const { results } = reply as { readonly results?: readonly Entry[] | '' | null };
  return results ? results.flatMap(readEntry).sort(byName) : undefined;
}
