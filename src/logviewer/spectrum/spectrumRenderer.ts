/*
 * Draws the analyser's graph, markers and readout on a canvas. Setters store a value and drop the
 * pictures that depend on it, and draw makes them anew when they are missing. There are two: a
 * layer with the whole graph and its markers, and within it the image of a heat map, which
 * outlives changes that touch only the layer. Imported curves come in later and ask for a redraw
 * through a callback.
 */
import type { SysConfig } from '@/logviewer/model/settings'
import { sizeCanvas, sizeOf } from '@/logviewer/graphs/canvasSize'
import { drawDensityGraph, drawFrequencyGraph, findMaxFrequency } from './curveGraphs'
import { findFilters } from './filters'
import { drawHeatMap, makeHeatMapImage, type LevelLimits } from './heatMapGraph'
import { ImportedCurves } from './importedCurves'
import { drawFilter, drawVerticalMarker } from './markers'
import { drawPidErrorGraph } from './pidErrorGraph'
import { drawLabel, getMarginLeft, marginBottom, type Plot } from './plot'
import { describeFrequency, drawReadout } from './readout'
import { toPoints, type Point } from './spectrumCsv'
import {
  filterOverdrawTypes,
  spectrumTypes,
  type FilterOverdrawType,
  type LogRateWarning,
  type SpectrumData,
} from './spectrumData'

/** In pixels from the top, where the texts of the markers begin. */
const firstRow = 40
const rowHeight = 15
const noiseStyle = { colour: 'rgba(255,0,0,0.50)', lineWidth: 3 }

/**
 * Draws what was computed of a log. The graph and its markers are drawn once and copied from then on,
 * so that the readout can follow the pointer.
 */
export class SpectrumRenderer {
  private readonly context: CanvasRenderingContext2D
  /**
   * Magnitudes and densities are kept apart, as their values have different units and cannot share
   * an axis.
   */
  private readonly importedSpectrums = new ImportedCurves(() => this.redraw())
  private readonly importedPSD = new ImportedCurves(() => this.redraw())
  private data: SpectrumData | undefined
  private overdrawType: FilterOverdrawType = filterOverdrawTypes.ALL_FILTERS
  private zoom = { x: 1, y: 1 }
  /** Where the values are read, in pixels of the canvas. */
  private pointer: Point | undefined
  /**
   * These limits shape the heat map's image, so a change drops that image as well as the layer.
   */
  private limits: LevelLimits = { min: 0, max: 0, low: 0 }
  private isFullScreen = false
  /**
   * Undefined means that the next draw has to make it.
   */
  private layer: HTMLCanvasElement | undefined
  private heatMapImage: HTMLCanvasElement | undefined

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly sysConfig: SysConfig,
    private readonly logRateWarning?: LogRateWarning,
  ) {
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Nothing can be drawn on the analyser canvas')
    this.context = context
  }

  /** Curves may still be on their way from a file when another log has taken the canvas. */
  destroy() {
    // Without data, draw returns at once, so a late redraw leaves the canvas to its new owner.
    this.data = undefined
  }

  /** Factors: above 1 the picture is wider, and lower. */
  setZoom(zoom: { x?: number; y?: number }) {
    // The heat map's image is made with the vertical zoom in it. The horizontal zoom is applied
    // when the image is drawn, so a change of x alone can keep it.
    if (zoom.y) this.heatMapImage = undefined
    this.zoom = { ...this.zoom, ...zoom }
    this.layer = undefined
  }

  setLimits(limits: Partial<LevelLimits>) {
    this.limits = { ...this.limits, ...limits }
    this.dropPictures()
  }

  setSize(width: number, height: number, dots?: number) {
    sizeCanvas(this.canvas, width, height, dots)
    // The layer has the size of the canvas and no longer fits. The heat map's image was made
    // without regard to that size and stays.
    this.layer = undefined
  }

  setFullScreen(isFullScreen: boolean) {
    this.isFullScreen = isFullScreen
    // The left margin depends on the full screen, so the whole graph shifts.
    this.layer = undefined
  }

  setData(data: SpectrumData | undefined) {
    this.data = data
    this.dropPictures()
    // Among compared densities, the one of the field on show follows the marks, too.
    if (data?.type === spectrumTypes.POWER_SPECTRAL_DENSITY)
      this.importedPSD.renewCurve(toPoints(data), data.fieldName)
  }

  setOverdraw(type: FilterOverdrawType) {
    this.overdrawType = type
    // Only the markers change, and these are on the layer, not in the heat map's image.
    this.layer = undefined
  }

  setMousePosition(pointer: Point | undefined) {
    // Drops no picture: the readout is drawn over the copied layer, which keeps following the
    // pointer cheap.
    this.pointer = pointer
  }

  importCurvesFromCSV(files: Iterable<File>) {
    const curves = this.getCurves()
    if (!curves) {
      console.warn(`Import not supported for spectrum type: ${this.data?.type}`)
      return
    }
    // The density on show joins the first import, before the files are read, so that it stays for
    // comparison. For a plain spectrum this call does nothing.
    if (curves.isEmpty()) this.addCurrentSpectrumIntoImport()
    // Reading goes on after this method returns; the callback given to the curves redraws when
    // they are there.
    void curves.importCurvesFromCSV(files)
  }

  removeImportedCurves() {
    this.getCurves()?.removeAllCurves()
  }

  isNewComparedCurve(name: string): boolean {
    return this.importedPSD.isNewCurve(name)
  }

  /** Keeps the density on show, for comparison with the next one. */
  addCurrentSpectrumIntoImport() {
    const { data } = this
    if (data?.type !== spectrumTypes.POWER_SPECTRAL_DENSITY) return
    // Curves are told apart by field name, so adding the same field twice keeps a single curve.
    if (this.isNewComparedCurve(data.fieldName))
      this.importedPSD.addCurve(toPoints(data), data.fieldName)
  }

  removeComparedCurve(name: string) {
    this.importedPSD.removeCurve(name)
  }

  isMultiSpectrum(): boolean {
    return !this.importedPSD.isEmpty()
  }

  isImportedCurvesMaxCount(): boolean {
    return this.importedPSD.isFull()
  }

  redraw() {
    // Curves may have changed the scale of the graph, which is part of the layer, so a copy of the
    // old one would not do.
    this.dropPictures()
    this.draw()
  }

  draw() {
    const { canvas, context, data, pointer } = this
    const { width, height } = sizeOf(canvas)
    // A canvas without width or height cannot be copied from and would make drawImage throw. The
    // layer has the same size, so it is not even made.
    if (!data || !canvas.width || !canvas.height) return
    this.layer ??= this.drawLayer(data)
    context.clearRect(0, 0, width, height)
    context.drawImage(this.layer, 0, 0, width, height)
    if (!pointer) return
    const marginLeft = getMarginLeft(data.type, this.isFullScreen)
    // The plot shifts the origin by the left margin. Without restoring it, each draw would move
    // the picture further to the right.
    context.save()
    drawReadout(this.startPlot(context, data), data, this.importedPSD, marginLeft, pointer)
    context.restore()
  }

  private dropPictures() {
    this.layer = undefined
    this.heatMapImage = undefined
  }

  private getCurves(): ImportedCurves | undefined {
    // Only these two views can take curves; for heat maps and error curves the callers get
    // undefined.
    if (this.data?.type === spectrumTypes.FREQUENCY) return this.importedSpectrums
    if (this.data?.type === spectrumTypes.POWER_SPECTRAL_DENSITY) return this.importedPSD
    return undefined
  }

  private startPlot(context: CanvasRenderingContext2D, { type }: SpectrumData): Plot {
    const { canvas, isFullScreen, zoom } = this
    const { width, height } = sizeOf(canvas)
    const marginLeft = getMarginLeft(type, isFullScreen)
    // From here on, x = 0 is the left edge of the graph, and the width given below is what remains
    // beside the margin.
    context.translate(marginLeft, 0)
    return {
      context,
      width: width - marginLeft,
      height: height - marginBottom,
      isFullScreen,
      zoomX: zoom.x,
      zoomY: zoom.y,
    }
  }

  private drawLayer(data: SpectrumData): HTMLCanvasElement {
    const layer = document.createElement('canvas')
    // The layer gets as many dots per unit as the canvas, so that the copy stays sharp.
    const { width, height, dots } = sizeOf(this.canvas)
    sizeCanvas(layer, width, height, dots)
    const context = layer.getContext('2d')
    if (!context) return layer
    const plot = this.startPlot(context, data)
    this.drawGraph(plot, data)
    // The markers are drawn first, as they tell in which row the warning finds room.
    this.drawWarning(plot, this.drawMarkers(plot, data))
    return layer
  }

  private drawGraph(plot: Plot, data: SpectrumData) {
    switch (data.type) {
      case spectrumTypes.FREQUENCY:
        return drawFrequencyGraph(plot, data, this.importedSpectrums)
      case spectrumTypes.POWER_SPECTRAL_DENSITY:
        return drawDensityGraph(plot, data, this.importedPSD)
      case spectrumTypes.PIDERROR_VS_SETPOINT:
        return drawPidErrorGraph(plot, data)
      default:
        // Kept across changes of size, horizontal zoom and markers, since only data, limits and
        // vertical zoom go into it.
        this.heatMapImage ??= makeHeatMapImage(data, this.limits, this.zoom.y)
        return drawHeatMap(plot, data, this.heatMapImage)
    }
  }

  /**
   * Each marker has a row for its text; an empty row lies behind the gyro's and the D-term's. Gives the
   * height of the first free row.
   */
  private drawMarkers(plot: Plot, data: SpectrumData): number {
    // This graph has setpoints along its axis, not frequencies, so no filter or noise can be
    // marked.
    if (data.type === spectrumTypes.PIDERROR_VS_SETPOINT) return firstRow
    const maxFrequency = findMaxFrequency(data.blackBoxRate, plot.zoomX)
    const isDensity = data.type === spectrumTypes.POWER_SPECTRAL_DENSITY
    const isOverHeatMap = data.type !== spectrumTypes.FREQUENCY && !isDensity
    let next = firstRow
    // Gives the row that is free now and moves on to the next: the first call gives 40 and leaves
    // 55.
    const nextOffset = () => (next += rowHeight) - rowHeight

    const [gyro = [], yaw = [], dTerm = []] = findFilters(
      this.sysConfig,
      this.overdrawType,
      data.fieldName,
    )
    // With one gyro filter and two of the D-term, the texts stand at 40, 70 and 85, and the next
    // free row is 115. Without any filter it is 70, as both empty rows still count.
    for (const filters of [gyro, [...yaw, ...dTerm]]) {
      for (const filter of filters)
        drawFilter(plot, filter, { maxFrequency, offset: nextOffset(), isOverHeatMap })
      next += rowHeight
    }
    // Heat maps hold no peak frequency, so they end here.
    if (isOverHeatMap) return next
    const { maxNoiseFrequency } = data
    const text = describeFrequency(data, 'Max noise', maxNoiseFrequency)
    // A small picture may have no room below many filters.
    const offset = isDensity || next > plot.height ? firstRow - rowHeight : nextOffset()
    drawVerticalMarker(plot, maxNoiseFrequency / maxFrequency, text, offset, noiseStyle)
    return next
  }

  private drawWarning(plot: Plot, offset: number) {
    if (!this.logRateWarning) return
    const { actualRate, dravolinexRate } = this.logRateWarning
    // A header without a rate reads as unknown, for example 1985 : unknown.
    const rates = `${actualRate.toFixed(0)} : ${dravolinexRate?.toFixed(0) ?? 'unknown'}`
    drawLabel(
      plot,
      `THE ACTUAL AND CONFIG LOG DATA RATE DIFFERENCE: ${rates}`,
      plot.width / 2,
      offset,
      { colour: 'orange' },
    )
  }
}
