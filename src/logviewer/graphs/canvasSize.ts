/** How many dots a canvas has for each pixel of the page. */
const densities = new WeakMap<HTMLCanvasElement, number>()

/** What is drawn on a canvas is told in pixels of the page, however many dots the screen has for one. */
export function sizeOf(canvas: HTMLCanvasElement) {
  const dots = densities.get(canvas) ?? 1
  return { width: canvas.width / dots, height: canvas.height / dots, dots }
}

/** Gives a canvas its size on the page; this clears it. */
export function sizeCanvas(canvas: HTMLCanvasElement, width: number, height: number, dots = 1) {
  canvas.width = Math.round(width * dots)
  canvas.height = Math.round(height * dots)
  canvas.style.width = `${canvas.width / dots}px`
  canvas.style.height = `${canvas.height / dots}px`
  densities.set(canvas, dots)
  canvas.getContext('2d')?.scale(dots, dots)
}
