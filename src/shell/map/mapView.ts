import 'ol/ol.css'
import { Feature, Map, View } from 'ol'
import Attribution from 'ol/control/Attribution'
import { Point } from 'ol/geom'
import { defaults as defaultInteractions, DragPan } from 'ol/interaction'
import Kinetic from 'ol/Kinetic'
import VectorLayer from 'ol/layer/Vector'
import VectorSource from 'ol/source/Vector'
import { Icon, Style } from 'ol/style'
import { appUrl } from '@/shell/platform'
import { tileLayer, toMap } from './tiles'
import type { LayerKey, Place } from './tiles'

/** A marker drawn at twice its size. Its place is at the tip, around which it turns. */
const markerStyle = (name: string) =>
  new Style({
    image: new Icon({
      src: appUrl(`images/icons/${name}.png`),
      anchor: [0.5, 1],
      scale: 0.5,
    }),
  })

export type MapView = ReturnType<typeof createMapView>

interface MapOptions {
  target: HTMLElement
  /** Takes the names of those who lend the ground. */
  credits: HTMLElement
  defaultZoom?: number
  defaultPlace?: Place
  defaultLayer?: LayerKey
  /** Hears of each piece of ground whether it could be had. */
  onGround?: (key: LayerKey, isThere: boolean) => void
}

/** A map with one marker. Its controls are up to the screen; it follows the size of its element. */
export function createMapView({
  target,
  credits,
  defaultZoom = 17,
  defaultPlace = { latitude: 0, longitude: 0 },
  defaultLayer = 'satellite',
  onGround,
}: MapOptions) {
  const center = toMap(defaultPlace)
  const mapView = new View({ center, zoom: defaultZoom })
  const layers = {
    street: tileLayer('street', false),
    satellite: tileLayer('satellite', false),
    hybrid: tileLayer('hybrid', false),
  }
  for (const [key, layer] of Object.entries(layers) as [LayerKey, typeof layers.street][]) {
    layer.getSource()?.on('tileloadend', () => onGround?.(key, true))
    layer.getSource()?.on('tileloaderror', () => onGround?.(key, false))
  }
  const iconStyleGPS = markerStyle('tm_icon_position')
  const iconGeometry = new Point(center)
  const iconFeature = new Feature(iconGeometry)
  iconFeature.setStyle(iconStyleGPS)

  const map = new Map({
    target,
    view: mapView,
    controls: [new Attribution({ target: credits, collapsible: false, className: 'credits' })],
    // Without the focus, the wheel scrolls past the map; a hand that drags means it.
    interactions: defaultInteractions({ onFocusOnly: true, dragPan: false }).extend([
      new DragPan({ kinetic: new Kinetic(-0.005, 0.05, 100) }),
    ]),
    layers: [
      ...Object.values(layers),
      new VectorLayer({ source: new VectorSource({ features: [iconFeature] }) }),
    ],
  })

  function setLayer(key: LayerKey) {
    for (const [each, layer] of Object.entries(layers)) layer.setVisible(each === key)
  }
  setLayer(defaultLayer)

  return {
    map,
    mapView,
    setLayer,
    iconStyleGPS,
    iconStyleMag: markerStyle('tm_icon_position_mag'),
    iconStyleNoFix: markerStyle('tm_icon_position_nofix'),
    iconFeature,
    iconGeometry,

    /** Moves the marker, and the map with it. */
    placeMarker(place: Place) {
      const position = toMap(place)
      iconGeometry.setCoordinates(position)
      mapView.setCenter(position)
    },

    /** Asks once more for the ground that could not be had. */
    reload: (key: LayerKey) => layers[key].getSource()?.refresh(),

    zoomBy(steps: number) {
      const zoom = mapView.getZoom()
      if (zoom !== undefined) mapView.setZoom(zoom + steps)
    },

    destroy() {
      for (const layer of [...map.getLayers().getArray()]) {
        map.removeLayer(layer)
        layer.dispose()
      }
      map.dispose()
    },
  }
}
