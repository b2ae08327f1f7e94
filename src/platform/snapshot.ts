interface Drawing {
  scale?: number
  /** Where only these properties of style matter, a large element is drawn much sooner. */
  styles?: string[]
}

/** A picture of an element as it stands in the page. What draws it is loaded when first used. */
export async function drawElement(
  element: HTMLElement,
  { scale = Math.max(devicePixelRatio, 2), styles }: Drawing = {},
): Promise<HTMLCanvasElement> {
  const { domToCanvas } = await import('modern-screenshot')
  return domToCanvas(element, {
    scale,
    includeStyleProperties: styles,
    backgroundColor: 'white',
    // The copy stands outside of the page. In another language it would take another font, and its lines would break elsewhere.
    onCloneNode: (copy) => (copy as HTMLElement).setAttribute('lang', document.documentElement.lang),
  })
}

export const encodeCanvas = (canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg', quality?: number) =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob((picture) => (picture ? resolve(picture) : reject(new Error('The canvas is empty'))), type, quality),
  )
