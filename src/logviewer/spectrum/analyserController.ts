import { useDebounceFn } from '@vueuse/core'
import type { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import { sizeOf } from '@/logviewer/graphs/canvasSize'
import { shareOf } from '@/logviewer/graphs/view'
import type { Done, Failed } from '@/logviewer/exports/exportWorker'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useAppStore } from '@/logviewer/stores/app'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { createSpectrumExporter, type SpectrumCsvOptions } from './spectrumCsv'
import {
  spectrumTypes,
  toFilterOverdrawType,
  toSpectrumType,
  type FilterOverdrawType,
  type SpectrumData,
  type SpectrumType,
} from './spectrumData'
import { SpectrumDataLoader, type AnalysedField } from './spectrumDataLoader'
import { SpectrumRenderer } from './spectrumRenderer'

/** In milliseconds: how long a slider must rest before the picture follows it. */
const rest = 100
/** Left free around the analyser while it fills the graphs. */
const fullScreenMargin = 10
/** Then its controls have a row of their own above the picture. */
const toolbarHeight = 32

/** The spectrum analyser of an open log: what it shows, where, and when that is computed anew. */
export class AnalyserController {
  private readonly graph = useGraphStore()
  private readonly settings = useSettingsStore()
  private readonly loader: SpectrumDataLoader
  private readonly renderer: SpectrumRenderer
  private data: SpectrumData | undefined
  /** Those of this log that were asked for, by name. */
  private readonly fields = new Map<string, AnalysedField>()
  /** The marks or the settings have changed since the data was computed. */
  private isStale = false
  /** The next field is to be laid over the ones on show. */
  private isComparing = false
  private isFullscreen = false
  private readonly endings: (() => void)[] = []

  constructor(
    log: FlightLog,
    private readonly graphCanvas: HTMLCanvasElement,
    private readonly canvas: HTMLCanvasElement,
  ) {
    const { userSettings } = this.settings
    const findShownFields = () => {
      const pens = this.graph.activeGraphConfig?.getGraphs().flatMap(({ fields }) => fields) ?? []
      const indexes = pens.map(({ name }) => log.getMainFieldIndexByName(name))
      return indexes.filter((index) => index !== undefined)
    }
    this.loader = new SpectrumDataLoader(log, () => userSettings.analyserHanning, findShownFields)
    // What the pilot set for one log holds for the next.
    const { zoomX, zoomY, min, max, low, segmentLength } = this.graph.analyserView
    this.loader.setPointsPerSegmentPSD(2 ** segmentLength)

    this.renderer = new SpectrumRenderer(canvas, log.getSysConfig(), this.loader.logRateWarning)
    this.renderer.setLimits({ min, max, low })
    this.renderer.setZoom({ x: zoomX / 100, y: 100 / zoomY })
    this.renderer.setOverdraw(toFilterOverdrawType(userSettings.overdrawSpectrumType))

    canvas.addEventListener('mousemove', this.followPointer)
    canvas.addEventListener('touchmove', this.followPointer, { passive: false })
    document.addEventListener('keyup', this.endReadout)
  }

  destroy() {
    this.canvas.removeEventListener('mousemove', this.followPointer)
    this.canvas.removeEventListener('touchmove', this.followPointer)
    document.removeEventListener('keyup', this.endReadout)
    for (const end of this.endings) end()
    this.renderer.destroy()
  }

  /** Shows a field; it is computed only when it, the marks or the type have changed. */
  plotSpectrum(index: number, curve: ExpoLookupCurve, name: string | null) {
    if (name === null) return
    if (this.isComparing && !this.renderer.isNewComparedCurve(name)) {
      // Asked for a second time, it goes.
      this.renderer.removeComparedCurve(name)
      this.isComparing = false
    }
    if (this.renderer.isImportedCurvesMaxCount()) this.isComparing = false

    const field = this.findShownField({ index, curve, name })
    if (field.index !== this.data?.fieldIndex || this.isStale) {
      const isFirst = !this.renderer.isMultiSpectrum() && !this.isStale
      if (this.isComparing && isFirst) this.renderer.addCurrentSpectrumIntoImport()
      this.loader.setDataBuffer(field.index, field.curve, field.name)
      this.load()
    }
    if (this.isComparing) this.renderer.addCurrentSpectrumIntoImport()
    this.isComparing = false
    this.draw()
  }

  /** While densities are compared one of them, as the field asked for may not be in the picture. */
  private findShownField(asked: AnalysedField): AnalysedField {
    this.fields.set(asked.name, asked)
    if (this.isComparing || !this.isMultiSpectrum()) return asked
    const current = this.fields.get(this.data?.fieldName ?? '') ?? asked
    const isShown = ({ name }: AnalysedField) => !this.renderer.isNewComparedCurve(name)
    return [asked, current, ...this.fields.values()].find(isShown) ?? asked
  }

  private load() {
    this.isStale = false
    const data = this.loader.load(this.getType())
    if (!data) return
    if (data.type === spectrumTypes.POWER_SPECTRAL_DENSITY && data.maximalSegmentsLength > 0)
      this.graph.segmentLengthMax = Math.ceil(Math.log2(data.maximalSegmentsLength))
    this.data = data
    this.renderer.setData(data)
  }

  private getType(): SpectrumType {
    return toSpectrumType(this.settings.userSettings.spectrumType)
  }

  private isDensity(): boolean {
    return this.getType() === spectrumTypes.POWER_SPECTRAL_DENSITY
  }

  draw() {
    this.renderer.draw()
  }

  /** After a change of the settings by which it computes. */
  refresh() {
    this.isStale = true
  }

  setInTime(time: number | null): number | null {
    this.isStale = true
    return this.loader.setInTime(time)
  }

  setOutTime(time: number | null): number | null {
    this.isStale = true
    return this.loader.setOutTime(time)
  }

  /** Only densities are compared. */
  prepareSpectrumForComparison() {
    this.isComparing = this.isDensity()
  }

  /** Compared densities say nothing while another view is on show, nor may its curves go for them. */
  isMultiSpectrum(): boolean {
    return this.isDensity() && this.renderer.isMultiSpectrum()
  }

  setSpectrumType(type: SpectrumType) {
    if (type === this.getType()) return
    this.settings.saveSetting('spectrumType', type)
    this.load()
    this.draw()
    // Compared densities may lack the field that was chosen in another view.
    this.graph.invalidateGraph?.()
  }

  setOverdrawType(type: FilterOverdrawType) {
    this.settings.saveSetting('overdrawSpectrumType', type)
    this.renderer.setOverdraw(type)
    this.draw()
  }

  /** Has the picture follow a slider that has come to rest. */
  private onRest(set: (value: number) => void) {
    const follow = useDebounceFn((value: number) => {
      set(value)
      this.draw()
    }, rest)
    this.endings.push(follow.cancel)
    return follow
  }

  readonly setZoomX = this.onRest((percent) => this.renderer.setZoom({ x: percent / 100 }))
  /** Above 100 percent the bars grow. */
  readonly setZoomY = this.onRest((percent) => this.renderer.setZoom({ y: 100 / percent }))

  readonly setMinPSD = this.onRest((min) => {
    this.settings.saveSetting('psdHeatmapMin', min)
    this.renderer.setLimits({ min })
  })

  readonly setMaxPSD = this.onRest((max) => {
    this.settings.saveSetting('psdHeatmapMax', max)
    this.renderer.setLimits({ max })
  })

  readonly setLowLevelPSD = this.onRest((low) => this.renderer.setLimits({ low }))

  /** As a power of two. */
  readonly setSegmentLength = this.onRest((exponent) => {
    this.loader.setPointsPerSegmentPSD(2 ** exponent)
    this.load()
  })

  setFullscreen(isFullscreen: boolean) {
    this.isFullscreen = isFullscreen
    this.renderer.setFullScreen(isFullscreen)
    this.resize()
  }

  /** Lies over the graphs where the pilot wants it. */
  resize() {
    const { width, height, dots } = sizeOf(this.graphCanvas)
    const { left, top, size } = this.settings.userSettings.analyser
    const layout = this.isFullscreen
      ? {
          width: Math.max(width - 2 * fullScreenMargin, 0),
          height: Math.max(height - 2 * fullScreenMargin, 0),
          left: fullScreenMargin,
          top: fullScreenMargin,
        }
      : {
          width: Math.round(width * shareOf(size)),
          height: Math.round(height * shareOf(size)),
          left: Math.round(width * shareOf(left)),
          top: Math.round(height * shareOf(top)),
        }
    const above = this.isFullscreen ? toolbarHeight : 0
    this.renderer.setSize(layout.width, Math.max(layout.height - above, 0), dots)
    this.graph.analyserLayout = layout
  }

  /** The values under the pointer are told for as long as Shift is held. */
  private readonly endReadout = ({ shiftKey }: MouseEvent | TouchEvent | KeyboardEvent) => {
    if (shiftKey || !this.graph.spectrumShiftActive) return
    this.graph.spectrumShiftActive = false
    this.renderer.setMousePosition(undefined)
    this.draw()
  }

  private readonly followPointer = (event: MouseEvent | TouchEvent) => {
    const pointer = 'touches' in event ? event.touches[0] : event
    if (!event.shiftKey || !pointer) {
      this.endReadout(event)
      return
    }
    this.graph.spectrumShiftActive = true
    event.preventDefault()
    // The box carries the scale of the interface, as the pointer does.
    const box = this.canvas.getBoundingClientRect()
    const scale = sizeOf(this.canvas).width / box.width
    this.renderer.setMousePosition({
      x: (pointer.clientX - box.left) * scale,
      y: (pointer.clientY - box.top) * scale,
    })
    this.draw()
  }

  importSpectrumFromCSV(files: Iterable<File>) {
    this.renderer.importCurvesFromCSV(files)
  }

  removeImportedSpectrums() {
    this.renderer.removeImportedCurves()
  }

  /** Without an extension; empty when what is shown cannot be exported. */
  getExportedFileName(): string {
    const [base = ''] = useAppStore().logFilename.split('.', 1)
    if (this.getType() === spectrumTypes.FREQUENCY) return `${base}_sp`
    return this.isDensity() ? `${base}_psd` : ''
  }

  /** Gives an empty text when there is nothing to export. */
  exportSpectrumToCSV(onDone: Done, options?: Partial<SpectrumCsvOptions>, onError?: Failed) {
    const { data } = this
    const isCurve =
      data?.type === spectrumTypes.FREQUENCY || data?.type === spectrumTypes.POWER_SPECTRAL_DENSITY
    if (isCurve) createSpectrumExporter(data, options).dump(onDone, onError)
    else onDone('')
  }
}

/** Makes the analyser of an open log; without one, the graphs do without. */
export function createAnalyser(...of: ConstructorParameters<typeof AnalyserController>) {
  try {
    return new AnalyserController(...of)
  } catch (error) {
    console.error('Failed to create analyser... error:', error)
    return undefined
  }
}

/** The analyser of the open log. */
export const findAnalyser = () => useGraphStore().graph?.getAnalyser()
