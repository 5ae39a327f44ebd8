/*
 * Draws one flight on an OpenLayers street map. The track's line pieces and the two markers live
 * in separate sources: `showTrack` replaces the pieces, while the markers stay and only get new
 * places. Zooming to a new track needs a map with a size, so `showTrack` leaves a request that
 * `fit` carries out at once or at a later size change.
 */
import 'ol/ol.css'
import { Feature, Map, View } from 'ol'
import { isEmpty } from 'ol/extent'
import { LineString, Point } from 'ol/geom'
import VectorLayer from 'ol/layer/Vector'
import VectorSource from 'ol/source/Vector'
import { Icon, Stroke, Style } from 'ol/style'
import { tileLayer, toMap } from '@/shell/map/tiles'
import { appUrl } from '@/shell/platform'
import { degToRad } from '@/shell/utilities'
import { colourByAltitude, cutTrack, type TrackPoint } from './flightTrack'

/** A marker drawn at twice its size. */
function createMarker(name: string, anchor: [number, number]) {
  const icon = new Icon({
    src: appUrl(`images/markers/${name}.png`),
    scale: 0.5,
    anchor,
    rotateWithView: true,
  })
  const feature = new Feature<Point>()
  feature.setStyle(new Style({ image: icon }))
  return {
    feature,
    /** Without a place the marker goes; the course is in degrees. */
    place(point: TrackPoint | undefined, course = 0) {
      // Rotating the icon alone triggers no redraw; the new geometry set after it does, and shows
      // both changes.
      icon.setRotation(degToRad(course))
      // An undefined geometry leaves the feature in its source but undrawn.
      feature.setGeometry(point && new Point(toMap(point)))
    },
  }
}

export type TrackMap = ReturnType<typeof createTrackMap>

/** A street map with a flight's track, its home and its craft. */
export function createTrackMap(target: HTMLElement) {
  const craft = createMarker('craft', [0.5, 0.5])
  const home = createMarker('home', [0.5, 0.875])
  const track = new VectorSource()
  const markers = new VectorSource({ features: [home.feature, craft.feature] })
  const view = new View({ center: [0, 0], zoom: 1, maxZoom: 19 })
  const map = new Map({
    target,
    view,
    layers: [
      tileLayer('street'),
      new VectorLayer({ source: track }),
      new VectorLayer({ source: markers, updateWhileAnimating: true }),
    ],
  })

  // A map that is hidden has no size to fit a track into.
  let isFitting = false
  function fit() {
    const extent = track.getExtent()
    const size = map.getSize()
    // Returning here keeps the request pending for the next size change. Once it is met, resizing
    // no longer moves the view.
    if (!isFitting || !extent || isEmpty(extent) || !size?.every((side) => side > 0)) return
    // A track that stays on one spot would otherwise zoom in to the view's limit of 19.
    view.fit(extent, { size, padding: [24, 24, 24, 24], maxZoom: 18 })
    isFitting = false
  }
  map.on('change:size', fit)

  return {
    placeCraft: craft.place,

    /** Shows another flight, all of it. */
    showTrack(points: TrackPoint[], start: TrackPoint | undefined, isByAltitude: boolean) {
      const parts = isByAltitude ? colourByAltitude(points) : cutTrack(points, () => '#2db0e3cc')
      track.clear()
      track.addFeatures(
        parts.map(({ color, points }) => {
          const part = new Feature(new LineString(points.map(toMap)))
          part.setStyle(new Style({ stroke: new Stroke({ color, width: 3, lineCap: 'butt' }) }))
          return part
        }),
      )
      home.place(start)
      // Must come before `fit`, which does nothing without a request.
      isFitting = true
      fit()
    },

    updateSize: () => map.updateSize(),

    destroy: () => map.setTarget(undefined),
  }
}
