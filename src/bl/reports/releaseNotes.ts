/** Downloads the list of released versions of the mobile app and the web app, and the PDF about a version. */
import { failingWith } from '../../core/failures.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { requestData, requestList } from '../../synchronization/download.ts';
import { unableToMake } from '../case/caseForms.ts';

interface ReleasedVersion {
  readonly id: number;
  readonly majorReleaseVersion: number;
  readonly minorReleaseVersion: number;
  readonly revisionReleaseVersion: number;
  readonly platform?: number | string;
}

export interface Release {
  readonly id: number;
  /** For example "23.10.0". */
  readonly version: string;
  readonly isMobile: boolean;
}

export async function getReleaseNotes(): Promise<Release[]> {
  const { customer, sessionId } = currentSession.select();
  const versions = await failingWith([1113, 'msgErrorLoadingReleaseNoteScreen'], () =>
    requestList<ReleasedVersion>('getReleasingNotesVersion', { customer, sessionId }),
  );
  return versions.toReversed().map((one) => ({
    id: one.id,
    version: [one.majorReleaseVersion, one.minorReleaseVersion, one.revisionReleaseVersion].join('.'),
    isMobile: Number(one.platform) === 1,
  }));
}

export async function getVersionPDF({ id }: Release): Promise<string> {
  const { customer, sessionId } = currentSession.select();
  const pdf = await failingWith(unableToMake, () =>
    requestData<string>('getReleaseNotesVersionPDF', { customer, sessionId, versionId: id }),
  );
  return `data:application/pdf;base64,${pdf}`;
}
