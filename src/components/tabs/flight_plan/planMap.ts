import { Feature } from 'ol'
import { LineString, Point } from 'ol/geom'
import PointerInteraction from 'ol/interaction/Pointer'
import VectorLayer from 'ol/layer/Vector'
import VectorSource from 'ol/source/Vector'
import { Circle, Fill, Stroke, Style, Text } from 'ol/style'
import { t } from '@/shell/i18n'
import type { MapView } from '@/shell/map/mapView'
import { fromMap, toMapLine } from '@/shell/map/tiles'
import type { Place } from '@/shell/map/tiles'
import { readCssVariable } from '@/shell/theme'
import type { Waypoint } from './waypoint'

/** The plan on a map: circles with numbers, joined by the route. */

const looks = {
  normal: { fill: '--map-waypoint', radius: 10, width: 2, font: 12, zIndex: 0 },
  selected: { fill: '--map-waypoint-selected', radius: 14, width: 3, font: 13, zIndex: 1 },
  dragged: { fill: '--map-waypoint-dragging', radius: 16, width: 3, font: 14, zIndex: 2 },
}

function circle(look: keyof typeof looks, number: number) {
  const { fill, radius, width, font, zIndex } = looks[look]
  const color = readCssVariable('--map-waypoint-text')
  return new Style({
    zIndex,
    image: new Circle({
      radius,
      fill: new Fill({ color: readCssVariable(fill) }),
      stroke: new Stroke({ color, width }),
    }),
    text: new Text({
      text: String(number),
      font: `bold ${font}px sans-serif`,
      fill: new Fill({ color }),
    }),
  })
}

/** In place of the map's marker, which here would pass for a waypoint. */
export function markPilot({ iconFeature }: MapView, isHere = false) {
  const fill = new Fill({ color: readCssVariable('--map-waypoint-text') })
  const edge = new Stroke({ color: readCssVariable('--map-route'), width: 3 })
  const mark = {
    image: new Circle({ radius: 5, fill, stroke: edge }),
    text: new Text({
      text: t('flightPlanYou'),
      font: 'bold 12px sans-serif',
      offsetY: 22,
      fill,
      stroke: edge,
    }),
  }
  iconFeature.setStyle(new Style(isHere ? mark : {}))
}

interface Actions {
  add: (place: Place) => void
  move: (uid: string, place: Place) => void
  select: (uid: string) => void
}

/** A hand that moves less than this, in pixels, wants to click. */
const clickRadius = 3

export type PlanMap = ReturnType<typeof createPlanMap>

/** Draws plans over a map, and tells what the pilot does there. */
export function createPlanMap({ map, mapView }: MapView, { add, move, select }: Actions) {
  const points = new VectorSource<Feature<Point>>()
  const line = new LineString([])
  const route = new Feature(line)
  route.setStyle(
    new Style({ stroke: new Stroke({ color: readCssVariable('--map-route'), width: 3 }) }),
  )
  const pointLayer = new VectorLayer({ source: points })
  map.addLayer(new VectorLayer({ source: new VectorSource({ features: [route] }) }))
  map.addLayer(pointLayer)
  // The others are not worked out anew while one moves.
  const moving = new VectorSource<Feature<Point>>()
  map.addLayer(new VectorLayer({ source: moving }))

  /** In the order of the plan. */
  let drawn: Feature<Point>[] = []
  const drawRoute = () =>
    line.setCoordinates(drawn.map((point) => point.getGeometry()?.getCoordinates() ?? []))

  const waypointAt = (pixel: number[]) =>
    map.getFeaturesAtPixel(pixel, { layerFilter: (layer) => layer === pointLayer })[0] as
      Feature<Point> | undefined

  let dragged: Feature<Point> | undefined
  let press = { pixel: [0, 0], coordinate: [0, 0], isOnWaypoint: false }

  map.addInteraction(
    new PointerInteraction({
      // True keeps the map from moving along.
      handleDownEvent({ pixel, coordinate }) {
        dragged = waypointAt(pixel)
        press = { pixel, coordinate, isOnWaypoint: dragged !== undefined }
        if (!dragged) return false
        dragged.setStyle(circle('dragged', Number(dragged.get('number'))))
        points.removeFeature(dragged)
        moving.addFeature(dragged)
        return true
      },
      handleDragEvent({ coordinate }) {
        dragged?.getGeometry()?.setCoordinates(coordinate)
        drawRoute()
      },
      handleUpEvent({ pixel, coordinate }) {
        const uid = String(dragged?.getId())
        const [x = 0, y = 0] = pixel.map((each, i) => each - (press.pixel[i] ?? 0))
        dragged = undefined
        if (Math.hypot(x, y) > clickRadius) move(uid, fromMap(coordinate))
        else select(uid)
        return false
      },
      handleMoveEvent({ pixel }) {
        map.getViewport()?.style.setProperty('cursor', waypointAt(pixel) ? 'move' : '')
      },
    }),
  )
  // Comes once it is sure that no double click follows, which zooms. The map may have moved by then.
  map.on('singleclick', () => {
    if (!press.isOnWaypoint) add(fromMap(press.coordinate))
  })

  return {
    draw(waypoints: readonly Waypoint[], selectedUid: string | undefined) {
      const way = toMapLine(waypoints)
      drawn = waypoints.map((waypoint, i) => {
        const point = new Feature(new Point(way[i] ?? []))
        const number = waypoint.order + 1
        point.setId(waypoint.uid)
        point.set('number', number)
        point.setStyle(circle(waypoint.uid === selectedUid ? 'selected' : 'normal', number))
        return point
      })
      moving.clear()
      points.clear()
      points.addFeatures(drawn)
      drawRoute()
    },

    /** Brings all of the plan into view. */
    fit() {
      const extent = points.getExtent()
      if (!extent || drawn.length === 0) return
      mapView.fit(extent, { padding: [50, 50, 50, 50], maxZoom: 15, duration: 500 })
    },

    /** Shows a waypoint, if it has a place. */
    goTo(uid: string) {
      const center = points.getFeatureById(uid)?.getGeometry()?.getCoordinates()
      if (center) mapView.animate({ center, duration: 500 })
    },
  }
}
