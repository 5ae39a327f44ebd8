/*
 * Feeds CSV files to the comparison curves and checks the curves that are kept, the bounds around
 * them and how often the change callback runs. Importing goes through the real CSV reader, and the
 * first test also uses the real writer, so the two are tested as a pair. Only the browser's alert
 * is replaced.
 */
import { expect, it, vi } from 'vitest'
import { ImportedCurves } from './importedCurves'
import { writeSpectrumCsv } from './spectrumCsv'

const fileOf = (text: string, name = 'a.b.csv') => new File([text], name)

async function importAll(curves: ImportedCurves, ...files: File[]) {
  await curves.importCurvesFromCSV(files)
  return curves.getCurves()
}

it('reads what was exported', async () => {
  const text = writeSpectrumCsv({
    fftOutput: new Float64Array([-70, 1e-7, 0.1, 12]),
    blackBoxRate: 2000,
    opts: { columnDelimiter: ',' },
  })
  // Four levels share the 1000 Hz below half the rate, so they lie 250 Hz apart and the last one
  // is at 750.
  expect(text).toBe('x,y\n0,-70\n250,1e-7\n500,0.1\n750,12\n')
  const changed = vi.fn()
  const [curve] = await importAll(new ImportedCurves(changed), fileOf(text, 'quad_psd.csv'))
  expect(curve).toMatchObject({ name: 'quad_psd', points: { length: 4, 3: { x: 750, y: 12 } } })
  expect(changed).toHaveBeenCalledTimes(1)
})

it.each([
  ['another delimiter', 'x;y\n1;2\n'],
  ['capitals', 'X,Y\n1,2\n'],
  ['a third column', 'x,y,z\n1,2,3\n'],
  ['nothing', ''],
  ['an empty line', 'x,y\n1,2\n\n'],
])('refuses a file with %s, and reads the others', async (_, text) => {
  const alert = vi.fn()
  vi.stubGlobal('alert', alert)
  // Blanks around the column names, Windows line ends and a missing last line break are all
  // accepted.
  const good = fileOf(' x , y \r\n1,2\r\n3,4', 'good')
  const curves = await importAll(new ImportedCurves(() => {}), fileOf(text), good)
  expect(curves.map(({ name }) => name)).toEqual(['good'])
  expect(alert).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^Curves data import error: \S/),
  )
})

it('keeps one bad number out of the bounds', async () => {
  const curves = new ImportedCurves(() => {})
  // The two middle lines each have one coordinate that is no number, which keeps the whole point
  // out of the bounds.
  await importAll(curves, fileOf('x,y\n1,-5\nnone,3\n2,?\n4,8\n'))
  expect(curves.bounds).toEqual({ minX: 1, maxX: 4, minY: -5, maxY: 8 })
  // The default file name a.b.csv is cut at its first dot, hence the name `a`.
  curves.removeCurve('a')
  expect(curves.bounds.minX).toBeGreaterThan(curves.bounds.maxX)
})

it('takes six curves', async () => {
  const changed = vi.fn()
  const curves = new ImportedCurves(changed)
  // Three curves leave room for three of the four files.
  for (const name of ['1', '2', '3']) curves.addCurve([], name)
  const files = ['4', '5', '6', '7'].map((name) => fileOf('x,y', name))
  expect(await importAll(curves, ...files)).toHaveLength(6)
  expect(curves.isFull()).toBe(true)
  curves.addCurve([], '8')
  curves.removeCurve('8')
  // Six additions count; adding to a full list and removing an unknown name change nothing and
  // stay silent.
  expect(changed).toHaveBeenCalledTimes(6)
})
