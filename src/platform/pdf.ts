/** The size of an A4 page in points. */
export const a4 = { width: 595.28, height: 841.89 }

const quality = 0.9

/** Writes a PDF with one picture on each page, full-width unless it is too high. The PDF library is loaded on first use only. */
export async function writePdf(pictures: AsyncIterable<HTMLCanvasElement>): Promise<Blob> {
  const { jsPDF } = await import('jspdf')
  const pdf = new jsPDF({ unit: 'pt', format: 'a4', compress: true }).deletePage(1)
  for await (const picture of pictures) {
    const scale = Math.min(a4.width / picture.width, a4.height / picture.height)
    const [width, height] = [picture.width * scale, picture.height * scale]
    pdf.addPage().addImage(picture.toDataURL('image/jpeg', quality), 'JPEG', 0, 0, width, height)
  }
  return pdf.output('blob')
}
