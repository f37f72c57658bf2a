/** Services that send PDF documents: the forms of a case, and the notes of each release. */
import { companies } from '../data/branches.ts';
import { isoMinute } from '../data/dateTexts.ts';
import type { SurgicalCase } from '../data/surgicalCase.ts';
import { createPdf } from '../pdf.ts';
import { nameFinder } from './caseReply.ts';
import { requireCase } from './caseUpload.ts';
import { fieldSeparator } from './packedTexts.ts';
import type { Context, Parameters, Services } from './service.ts';

/** The releases with notes, oldest first. */
const releases = [
  { id: 1, version: [23, 4, 0], platform: 1 },
  { id: 2, version: [23, 6, 1], platform: 2 },
  { id: 3, version: [23, 10, 0], platform: 1 },
  { id: 4, version: [24, 2, 0], platform: 2 },
  { id: 5, version: [24, 12, 0], platform: 1 },
] as const;

/**
 * An empty `companyIds` selects every company. The ids are compared as text because they come from
 * a packed request text. The blocks follow the order of `companies`, not of the usage, and a
 * company without used units adds neither a name nor a blank line. The price printed is that of
 * one unit: 2 units at 10 show as "2 x ..." and "$10.00".
 */
function usageLines({ usage }: SurgicalCase, companyIds: readonly string[]): string[] {
  return companies
    .filter(({ id }) => !companyIds.length || companyIds.includes(String(id)))
    .flatMap(({ id, name }) => {
      const lines = usage.filter((line) => line.companyId === id);
      return lines.length
        ? [
            '',
            name,
            ...lines.map(
              (line) =>
                `${line.quantity} x ${line.catalog}  lot ${line.lotCode}  ${line.description}  $${line.price.toFixed(2)}`,
            ),
          ]
        : [];
    });
}

function caseForm(title: string, parameters: Parameters, { sample }: Context): string {
  const surgicalCase = requireCase(sample, parameters);
  const names = nameFinder(sample)(surgicalCase);
  // Splitting an empty text gives one empty entry. Without the filter, the list would count as a
  // choice of companies that matches none, and the form would lose all its usage lines.
  const companyIds = parameters.text('companyIds').split(fieldSeparator).filter(Boolean);
  const lines = [
    `Surgery: ${isoMinute(surgicalCase.surgeryTime).replace('T', ', ')}`,
    `Hospital: ${names.hospitalName}`,
    `Physician: ${names.physicianName}`,
    `Procedure: ${names.procedureName}`,
    ...usageLines(surgicalCase, companyIds),
  ];
  return createPdf(`${title}, case ${surgicalCase.id}`, lines).toString('base64');
}

export const documentServices: Services = {
  getCasePDF: (parameters, context) => caseForm('Sales order form', parameters, context),
  getCasePDFSEF: (parameters, context) => caseForm('Surgery entry form', parameters, context),

  // The `id` sent here is the value that `getReleaseNotesVersionPDF` looks up as `versionId`.
  getReleasingNotesVersion: () =>
    releases.map(({ id, version: [major, minor, revision], platform }) => ({
      id,
      majorReleaseVersion: major,
      minorReleaseVersion: minor,
      revisionReleaseVersion: revision,
      platform,
    })),

  getReleaseNotesVersionPDF(parameters) {
    // A missing `versionId` reads as 0, which no release uses, so it fails like an unknown id. Ids
    // must therefore start above 0.
    const release = releases.find(({ id }) => id === parameters.number('versionId'));
    if (!release) throw new Error(`No release ${parameters.text('versionId')}.`);
    const lines = [
      '- Cases open faster.',
      '- Prices show the contract they come from.',
      '- Smaller corrections.',
    ];
    // Only the title depends on the release: id 3 gives "What is new in 23.10.0".
    return createPdf(`What is new in ${release.version.join('.')}`, lines).toString('base64');
  },
};
