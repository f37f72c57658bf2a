/** Lists the versions of the mobile app and the web app, and opens their release notes as PDFs. */
import { html, type TemplateResult } from 'lit-html';
import { unableToMake } from '../../bl/case/caseForms.ts';
import { getReleaseNotes, getVersionPDF, type Release } from '../../bl/reports/releaseNotes.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { getServiceVersion } from '../../core/requests.ts';
import { version } from '../../core/version.ts';
import { makePDF } from '../../platform/pdfFiles.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { tapRow } from '../rows.ts';
import { lastRequest } from './lastRequest.ts';

interface ReleaseNotes {
  /** The server's last answer, which is shown until the next answer arrives. */
  releases: readonly Release[];
}

const ask = lastRequest();

async function openNotes(release: Release): Promise<void> {
  let pdf = '';
  await ask(
    () => getVersionPDF(release),
    (content) => (pdf = content),
  );
  const fileName = `${release.isMobile ? 'Mobile' : 'Trelvo'} Version-${release.version}.pdf`;
  if (pdf) await failingWith(unableToMake, () => makePDF(fileName, pdf));
}

const versionList = (id: string, releases: readonly Release[]): TemplateResult =>
  html`<ul id=${id} class="list">
    ${releases.map((release) =>
      tapRow({
        id: `release${release.id}`,
        name: html`<span>${release.version}</span>`,
        kind: 'next',
        onTap: () => openNotes(release),
      }),
    )}
  </ul>`;

export const releaseNotesPage: Page<ReleaseNotes> = page({
  id: 'releaseNotes',
  record: { releases: [] },
  view: ({ releases }) => html`
    ${pageHeader({
      title: label('lbl_release_notes'),
      back: { id: 'btnReleaseNoteBack', onTap: () => pageFramework.goToRight('#home') },
    })}
    <div class="content">
      <p id="lbl_currentVersion" class="hint">${label('msg.notes.current.version')} ${getServiceVersion(version)}</p>
      <h2>Mobile App</h2>
      ${versionList(
        'ul_mobile_version',
        releases.filter(({ isMobile }) => isMobile),
      )}
      <h2>Web App</h2>
      ${versionList(
        'ul_trelvo_version',
        releases.filter(({ isMobile }) => !isMobile),
      )}
    </div>
  `,
  arrive: () => ask(getReleaseNotes, (releases) => releaseNotesPage.change({ releases })),
});
