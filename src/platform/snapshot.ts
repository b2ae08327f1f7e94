interface DrawingOptions {
  scale?: number
  /** The CSS properties to copy; all if left out. A short list makes large elements much faster. */
  styles?: string[]
}

/** Renders an element of the page to a canvas. The library for it is loaded on first use only. */
export async function drawElement(
  element: HTMLElement,
  { scale = Math.max(devicePixelRatio, 2), styles }: DrawingOptions = {},
): Promise<HTMLCanvasElement> {
  const { domToCanvas } = await import('modern-screenshot')
  return domToCanvas(element, {
    scale,
    includeStyleProperties: styles,
    backgroundColor: 'white',
    // The copy is outside the document and lacks its `lang`. Without it the font and so the line breaks could differ.
    onCloneNode: (copy) => (copy as HTMLElement).setAttribute('lang', document.documentElement.lang),
  })
}

export const encodeCanvas = (canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg', quality?: number) =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob((picture) => (picture ? resolve(picture) : reject(new Error('The canvas is empty'))), type, quality),
  )
