import type { FlightLog } from '@/logviewer/model/flightLog'
import { numbered, type Frame } from '@/logviewer/model/frame'
import { createAnalyser } from '@/logviewer/spectrum/analyserController'
import { graphTheme } from '@/logviewer/stores/drawing'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { MarkedRegion } from '@/logviewer/stores/graphObjects'
import { defaultUserSettings, type UserSettings } from '@/logviewer/stores/settings'
import { useWorkspaceStore } from '@/logviewer/stores/workspace'
import { drawAnnotations, eventMargin, shadeOutside } from './annotations'
import { sizeCanvas, sizeOf } from './canvasSize'
import { Craft2DRenderer } from './craft2DRenderer'
import { Craft3DRenderer } from './craft3DRenderer'
import type { CraftRenderer } from './craftLayout'
import { followDrags } from './followDrags'
import { paletteColour, type GraphConfig } from './graphConfig'
import { LapTimerOverlay } from './lapTimerOverlay'
import { drawPanes, findSmoothing, layOutPanes, tracePens, type DrawnPen, type Pane } from './panes'
import { drawReadout } from './readout'
import { SticksRenderer } from './sticksRenderer'
import { drawVerticalLine, findStretch, shareOf, type GraphView } from './view'
import { Watermark } from './watermark'

interface OwnOptions {
  craftType: string
  /** Paints the ground of the graphs, which else is left to the page. */
  fillBackground: boolean
}
type GrapherOptions = UserSettings & OwnOptions

const withDefaults = (options: Partial<GrapherOptions>): GrapherOptions => ({
  ...defaultUserSettings(),
  craftType: '3D',
  fillBackground: false,
  ...options,
})

/** Text and line sizes, in points and pixels, for a canvas of some height. */
function sizesFor(height: number) {
  const base = Math.max(8, height / 60)
  return {
    captionSize: base * 0.9,
    eventSize: base * 0.8,
    plotWidth: Math.max(1.25, height / 400),
  }
}

function place(canvas: HTMLCanvasElement | undefined, left: number, top: number) {
  // Between two pixels it would be blurred.
  const round = (pixels: number) => `${Math.round(Math.max(pixels, 0))}px`
  if (canvas) Object.assign(canvas.style, { left: round(left), top: round(top) })
}

/**
 * Draws a window of an open log around the playhead: the panes of the graph configuration, what
 * happened in them, and over them sticks, craft and analyser. Times are microseconds of the log.
 */
export class Grapher implements MarkedRegion {
  /** Gets the time by which the pilot dragged the graphs: to the left is later. */
  onSeek?: (difference: number) => void

  private readonly context: CanvasRenderingContext2D
  private options: GrapherOptions
  private panes: Pane[] = []
  private analysedPen: DrawnPen | undefined
  private windowWidth = 1_000_000
  private time = 0
  private inTime: number | null = null
  private outTime: number | null = null
  private drawsInOutRegion = true
  private drawsSticks = true
  private hasPicture = false

  private readonly motorColours: string[]
  private readonly sticks: SticksRenderer | undefined
  private craft: CraftRenderer | undefined
  private readonly lapTimer = new LapTimerOverlay()
  private readonly analyser: ReturnType<typeof createAnalyser>
  private readonly watermark = new Watermark()
  private readonly endings: (() => void)[]

  constructor(
    private readonly log: FlightLog,
    private readonly config: GraphConfig,
    private readonly canvas: HTMLCanvasElement,
    private readonly stickCanvas?: HTMLCanvasElement,
    private readonly craftCanvas?: HTMLCanvasElement,
    analyserCanvas?: HTMLCanvasElement,
    options: Partial<GrapherOptions> = {},
  ) {
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Nothing can be drawn on the graph canvas')
    this.context = context
    this.options = withDefaults(options)

    this.motorColours = this.log
      .getMainFieldNames()
      .filter((name) => /^motor\[\d+\]$/.test(name))
      .map((_, motor) => paletteColour(motor))
    if (stickCanvas) {
      const fields = numbered('rcCommand', 4).map((name) => log.getMainFieldIndexByName(name))
      this.sticks = new SticksRenderer(log, fields, stickCanvas)
    }
    this.initializeCraftModel()
    this.refreshLogo()
    if (analyserCanvas) this.analyser = createAnalyser(log, canvas, analyserCanvas)
    this.endings = [
      this.followDrags(),
      config.addListener(() => this.refreshGraphConfig()),
      () => this.craft?.destroy?.(),
      () => this.analyser?.destroy(),
    ]
    this.refreshGraphConfig()
    const { width, height, dots } = sizeOf(canvas)
    this.resize(width, height, dots)
  }

  destroy() {
    for (const end of this.endings) end()
  }

  private followDrags() {
    return followDrags(this.canvas, (press) => {
      let { pageX } = press
      return (move) => {
        // The box carries the scale of the interface, as the pointer does.
        const { width } = this.canvas.getBoundingClientRect()
        this.onSeek?.(((pageX - move.pageX) / width) * this.windowWidth)
        pageX = move.pageX
      }
    })
  }

  refreshOptions(options: Partial<GrapherOptions>) {
    this.options = withDefaults(options)
  }

  refreshLogo() {
    this.watermark.load(this.options.watermark.logo)
  }

  refreshTheme() {
    graphTheme.clearCache()
  }

  /** Takes over the graphs as they are now; until then changes to them are not drawn. */
  refreshGraphConfig() {
    const { loneGraph } = useGraphStore()
    this.panes = layOutPanes(this.log, this.config.getGraphs(), this.options, loneGraph)
    this.log.setFieldSmoothing(findSmoothing(this.panes, this.options))
  }

  /** Builds the craft anew, in 3D unless the pilot or the browser does not want it. */
  initializeCraftModel() {
    const { log, craftCanvas, motorColours, options } = this
    this.craft?.destroy?.()
    this.craft = undefined
    if (!craftCanvas) return
    if (options.craftType !== '2D') {
      try {
        this.craft = new Craft3DRenderer(log, craftCanvas, motorColours)
      } catch (error) {
        console.log('The craft is drawn without WebGL:', error)
      }
    }
    this.craft ??= new Craft2DRenderer(log, craftCanvas, motorColours)
    const { width, height, dots } = sizeOf(craftCanvas)
    this.craft.resize(width, height, dots)
  }

  /** Shows a second at a factor of 1. */
  setGraphZoom(factor: number) {
    this.windowWidth = Math.round(1_000_000 / factor)
  }

  getWindowWidthTime(): number {
    return this.windowWidth
  }

  getWindowCenterTime(): number {
    return this.time
  }

  getMarkedInTime(): number | null {
    return this.inTime
  }

  getMarkedOutTime(): number | null {
    return this.outTime
  }

  /** Marks where the region begins. An end that lies before it goes. */
  setInTime(time: number | null) {
    this.inTime = time
    this.analyser?.setInTime(time)
    if (time !== null && this.outTime !== null && this.outTime <= time) this.setOutTime(null)
  }

  /** Marks where the region ends. A begin that lies behind it goes. */
  setOutTime(time: number | null) {
    this.outTime = time
    this.analyser?.setOutTime(time)
    if (time !== null && this.inTime !== null && this.inTime >= time) this.setInTime(null)
  }

  setDrawInOutRegion(shown: boolean) {
    this.drawsInOutRegion = shown
  }

  setDrawSticks(shown: boolean) {
    this.drawsSticks = shown
  }

  setDrawAnalyser(shown: boolean, forComparison = false) {
    if (shown && forComparison) this.analyser?.prepareSpectrumForComparison()
    else if (shown && this.hasMultiSpectrumAnalyser()) this.analyser?.removeImportedSpectrums()
    this.options.drawAnalyser = shown
  }

  hasMultiSpectrumAnalyser(): boolean {
    return this.analyser?.isMultiSpectrum() ?? false
  }

  setAnalyser(fullscreen: boolean) {
    this.analyser?.setFullscreen(fullscreen)
  }

  getAnalyser() {
    return this.analyser
  }

  /** In pixels of the page, for each of which the screen has so many dots. */
  resize(width: number, height: number, dots = 1) {
    const { canvas, options, stickCanvas, craftCanvas } = this
    sizeCanvas(canvas, width, height, dots)

    const { sticks, craft } = options
    const stickWidth = width * shareOf(sticks.size)
    const stickHeight = (height * shareOf(sticks.size)) / 2
    this.sticks?.resize(stickWidth, stickHeight, dots)
    const placeCentred = (
      overlay: HTMLCanvasElement | undefined,
      { left, top }: typeof sticks,
      [across, down]: [number, number],
    ) => place(overlay, width * shareOf(left) - across / 2, height * shareOf(top) - down / 2)
    placeCentred(stickCanvas, sticks, [stickWidth, stickHeight])

    const craftSide = height * shareOf(craft.size)
    this.craft?.resize(craftSide, craftSide, dots)
    placeCentred(craftCanvas, craft, [craftSide, craftSide])

    this.analyser?.resize()
  }

  /** Draws everything as it was at a time of the log. */
  render(time: number) {
    const { canvas, context, log, options, panes, windowWidth } = this
    const { width, height, dots } = sizeOf(canvas)
    const start = time - windowWidth / 2
    const end = start + windowWidth
    const view: GraphView = { context, width, height, dots, time, start, end }
    const sizes = sizesFor(height)
    const store = useGraphStore()
    this.time = time

    if (options.eraseBackground) {
      context.clearRect(0, 0, width, height)
      context.fillStyle = graphTheme.getGraphBackground()
      if (options.fillBackground) context.fillRect(0, 0, width, height)
    }
    const chunks = log.getSmoothedChunksInTimeRange(start - eventMargin, view.end)
    if (chunks.length > 0) {
      const stretch = findStretch(chunks, start)
      const pens = tracePens(view, panes, this.config, stretch, options)
      drawPanes(view, panes, pens, options, sizes)
      if (options.drawVerticalBar && panes.length > 0) {
        drawVerticalLine(context, width / 2, [0, height], 'rgba(255, 64, 64, 0.2)', 11)
        drawVerticalLine(context, width / 2, [0, height], 'rgba(255, 128, 128, 0.7)', 1)
      }
      if (options.drawEvents || panes.length > 0) {
        const marks = {
          logStart: log.getMinTime(),
          marker: store.hasMarker ? store.markerTime : undefined,
          bookmarks: useWorkspaceStore().bookmarkTimes,
        }
        drawAnnotations(view, chunks, log.getSysConfig(), marks, sizes.eventSize)
      }
      const frame = log.getSmoothedFrameAtTime(time)
      if (frame) {
        if (this.drawsSticks && store.hasSticks) this.sticks?.render(frame, stretch, time)
        if (options.drawTime)
          drawReadout(view, frame[0] ?? 0, time - log.getMinTime(), sizes.captionSize)
        if (store.hasCraft) this.drawCraft(frame)
      }
      this.drawAnalyser()
      if (options.drawWatermark) this.watermark.draw(view, options.watermark)
      if (options.drawLapTimer) {
        this.lapTimer.refresh(time, useWorkspaceStore().bookmarkTimes)
        this.lapTimer.drawCanvas(canvas, options.laptimer)
      }
    }
    if (this.drawsInOutRegion) shadeOutside(view, this.inTime, this.outTime)
  }

  /** From the second picture on: without a graphics card, its first takes longer than all the rest. */
  private drawCraft(frame: Frame) {
    if (this.hasPicture) this.craft?.render(frame, this.log.getMainFieldIndexes())
    else useGraphStore().invalidateGraph?.()
    this.hasPicture = true
  }

  /**
   * The pen of the chosen field, wherever it stands now. A field that left the graphs stays on show; one
   * that this log never had gives way to the first.
   */
  private findAnalysedPen(): DrawnPen | undefined {
    const { selectedFieldName, selectedGraphIndex, selectedFieldIndex } = this.config
    const pens = this.panes.flatMap(({ fields }) => fields)
    const chosen = [this.panes[selectedGraphIndex]?.fields[selectedFieldIndex], ...pens].find(
      (pen) => pen && (pen.friendlyName ?? pen.name) === selectedFieldName,
    )
    return (this.analysedPen = chosen ?? this.analysedPen ?? pens[0])
  }

  private drawAnalyser() {
    const { selectedFieldName } = this.config
    if (!this.options.drawAnalyser || !selectedFieldName || !useGraphStore().hasAnalyser) return
    const pen = this.findAnalysedPen()
    if (pen?.index === undefined) return
    try {
      this.analyser?.plotSpectrum(pen.index, pen.curve, pen.friendlyName ?? null)
    } catch (error) {
      console.error('Cannot plot analyser', error)
    }
  }
}
