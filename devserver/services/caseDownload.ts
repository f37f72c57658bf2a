/** Services that send cases, with their kits and notes. */
import { isInside, serverStamp } from '../data/dateTexts.ts';
import { currencyCode } from '../data/products.ts';
import type { Sample } from '../data/sample.ts';
import type { SurgicalCase } from '../data/surgicalCase.ts';
import type { User } from '../data/users.ts';
import { nameFinder, scheduleLine, wholeCase } from './caseReply.ts';
import type { Context, Parameters, Services } from './service.ts';

/** The values of `salesRepId` that are not the id of a representative, and the cases that they select. */
const scopes: Readonly<Record<string, (surgicalCase: SurgicalCase, user: User) => boolean>> = {
  '-1': ({ coverageRepId }, { userId }) => coverageRepId === userId,
  '-3': ({ salesRepId, coverageRepId }, { userId }) => salesRepId === userId || coverageRepId === userId,
  // The user can see the cases of every representative.
  '0': () => true,
};

/** Returns the cases for `salesRepId`, which is an id or a key of `scopes`. If it is empty, returns no cases. */
export function findCases(
  sample: Sample,
  user: User,
  salesRepId: string,
  start: string,
  end: string,
): SurgicalCase[] {
  // A key of `scopes` goes before a numeric id. For an empty text, `|| NaN` is needed because
  // `Number('')` is 0, which would select cases whose representative is 0. NaN equals nothing, so
  // no case matches.
  const isAsked =
    scopes[salesRepId] ?? ((surgicalCase) => surgicalCase.salesRepId === Number(salesRepId || NaN));
  return [...sample.cases.values()].filter(
    (surgicalCase) =>
      surgicalCase.isConfirmed &&
      !surgicalCase.isHidden &&
      isAsked(surgicalCase, user) &&
      isInside(surgicalCase.surgeryTime, start, end),
  );
}

function askedCases(parameters: Parameters, { sample, user }: Context): SurgicalCase[] {
  return findCases(
    sample,
    user,
    parameters.text('salesRepID'),
    parameters.text('startDate'),
    parameters.text('endDate'),
  );
}

/**
 * Keeps the order of `ids` and skips ids that are unknown or belong to hidden cases, so the result
 * can be shorter than the request. Unlike `findCases`, it also returns cases that are not
 * confirmed.
 */
function casesById(sample: Sample, ids: readonly number[]): SurgicalCase[] {
  return ids.flatMap((id) => {
    const surgicalCase = sample.cases.get(id);
    return surgicalCase && !surgicalCase.isHidden ? [surgicalCase] : [];
  });
}

const scopeOfDownloadType: Readonly<Record<string, string>> = { coverageRep: '-1', both: '-3', all: '0' };

export const caseDownloadServices: Services = {
  // Selects by the same parameters as `getCaseHeadersSchedule`, but sends just the id and the time
  // of the last change of each case.
  getCaseTimestamps: (parameters, context) =>
    askedCases(parameters, context).map(({ id, modified }) => ({ id, timestamp: serverStamp(modified) })),

  getCaseHeadersSchedule(parameters, context) {
    // The finder builds its maps here once, before the loop, and each case then needs only
    // lookups.
    const findNames = nameFinder(context.sample);
    return askedCases(parameters, context).map((surgicalCase) =>
      scheduleLine(surgicalCase, findNames(surgicalCase)),
    );
  },

  getCaseService(parameters, { sample, origin }) {
    const findNames = nameFinder(sample);
    return casesById(sample, parameters.ids('caseId')).map((surgicalCase) =>
      wholeCase(surgicalCase, findNames(surgicalCase), origin),
    );
  },

  getKitItemsV4(parameters, { sample, user }) {
    const ids = parameters.ids('caseIds');
    // A download type without an entry falls back to the user's own id, which `findCases` compares
    // with `salesRepId`. So user 12 gets the cases of representative 12.
    const scope = scopeOfDownloadType[parameters.text('downloadType')] ?? String(user.userId);
    // Ids take precedence over the scope and the dates. If ids are sent but none can be found, the
    // reply is empty and the dates are not tried.
    const cases = ids.length
      ? casesById(sample, ids)
      : findCases(sample, user, scope, parameters.text('startDate'), parameters.text('endDate'));
    // Gives one flat row for each item, so a kit without items leaves no trace. `statusCode` is
    // the status of the kit, repeated on each of its items.
    return cases.flatMap(({ kits }) =>
      kits.flatMap((kit) =>
        kit.items.map(({ id, item, lotCode, rfid }) => ({
          id,
          kitId: kit.id,
          catNum: item.catNum,
          desc: item.description,
          listPrice: item.price,
          lotCode,
          statusCode: kit.statusId,
          currencyCode,
          rfid,
        })),
      ),
    );
  },

  // Joins the notes of the asked cases into one flat list, in the order of the ids. A case without
  // notes adds nothing.
  getCaseNotes: (parameters, { sample }) =>
    casesById(sample, parameters.ids('caseId')).flatMap(({ notes }) =>
      notes.map(({ id, text, author, writtenAt }) => ({
        noteId: id,
        changedBy: author,
        changedDate: serverStamp(writtenAt),
        notes: text,
      })),
    ),
};
