/** Writes lines of text as a PDF document, for the company's forms. */

const linesPerPage = 48;

/** Converts a text to Latin-1, which a PDF's standard fonts need. Other letters lose their accents, or become "?". */
function encodeText(text: string): string {
  // Spreading splits by code point, so an emoji becomes one "?" and not two. The first step turns
  // "ő" into "o", and the second catches what is still outside Latin-1, such as "€".
  const latin = [...text]
    .map((letter) => (letter > 'ÿ' ? (letter.normalize('NFD')[0] ?? '?') : letter))
    .map((letter) => (letter > 'ÿ' ? '?' : letter))
    .join('');
  return latin.replaceAll(/[\\()]/g, '\\$&').replaceAll('\n', ' ');
}

function pageContent(title: string, lines: readonly string[]): string {
  const body = lines.map((line) => `(${encodeText(line)}) Tj T*`).join('\n');
  return `BT /F1 16 Tf 50 790 Td (${encodeText(title)}) Tj /F1 10 Tf 15 TL 0 -25 Td\n${body}\nET`;
}

export function createPdf(title: string, lines: readonly string[]): Buffer {
  const pages: string[] = [];
  // `start === 0` gives an empty list one page with just the title. 49 lines give two pages.
  for (let start = 0; start === 0 || start < lines.length; start += linesPerPage) {
    pages.push(pageContent(title, lines.slice(start, start + linesPerPage)));
  }
  const firstPage = 4;
  // Ids 1 to 3 are the catalog, page tree and font. Each page then takes two, so page ids are 4,
  // 6, 8 and their contents 5, 7, 9.
  const pageIds = pages.map((_, index) => firstPage + 2 * index);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pageIds.map((id) => `${id} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    ...pages.flatMap((content, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >>
/Contents ${firstPage + 2 * index + 1} 0 R >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ];
  let text = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    // Lengths in characters serve as byte offsets because Latin-1 writes one byte for each.
    const offset = text.length;
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return offset;
  });
  const start = text.length;
  const table = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`).join('');
  text += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${table}`;
  text += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`;
  return Buffer.from(text, 'latin1');
}
