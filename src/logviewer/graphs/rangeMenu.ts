/*
 * Builds the nested menu entries that alter the ranges of a graph's pens. An entry holds an action
 * for one pen and a function that names the pens; on a click it runs the action on each of them
 * and then reports the change once. With a set of selected pens the graph's entries become
 * submenus with checkboxes that all write to this one set, and without it they are plain entries
 * for all pens. The last group in both forms acts on the clicked pen alone.
 */
import type { DropdownMenuItem } from '@nuxt/ui'
import { t } from '@/shell/i18n'
import {
  centreRange,
  scaleRange,
  setRange,
  shareRange,
  type GraphEditor,
  type PenSetup,
  type RangeTime,
} from './graphEditor'

interface RangeMenuTarget {
  editor: GraphEditor
  /** The pen on which the menu was opened. */
  pen: PenSetup
  /** All pens of its graph. */
  pens: readonly PenSetup[]
  /** Those that the entries for the graph act on; without it they act on all, and none is asked for. */
  selected?: Set<PenSetup>
  /**
   * Called once after an entry has dealt with its pens, even if none was selected; ticking a
   * checkbox does not call it.
   */
  changed: () => void
}

const zoomStep = 1.1

/** The entries with which a pilot fits the ranges of a graph's pens. */
export function makeRangeMenu(target: RangeMenuTarget): DropdownMenuItem[][] {
  const { editor, pen, pens, selected, changed } = target
  // These are called apart from the editor, so they must not rely on `this`.
  const { friendlyName, getFullRange, resetRange } = editor
  // Evaluated at the click, so it sees the ticks of that moment. `has` gives false for an unticked
  // pen, which `??` keeps; only a missing set leads to true.
  const affected = () => pens.filter((other) => selected?.has(other) ?? true)

  /** An entry that does something to each of some pens. */
  const entry = (
    label: string,
    act: (pen: PenSetup) => void,
    { only = affected, staysOpen = false } = {},
  ): DropdownMenuItem => ({
    label,
    onSelect(event) {
      // Keeps the menu from closing, so that a step can be repeated.
      if (staysOpen) event.preventDefault()
      // forEach also hands over the index and the array. Actions passed directly, such as
      // centreRange and resetRange, would get the index in a second parameter.
      only().forEach(act)
      changed()
    },
  })
  const fitTo = (time: RangeTime) => (other: PenSetup) =>
    setRange(other, getFullRange(other.name, time))
  const likeThis = (other: PenSetup) => setRange(other, pen)
  // Sharing concerns all at once, so it is done when the first one's turn comes.
  const share = (other: PenSetup) => other === affected()[0] && shareRange(affected())
  // The reciprocal of the factor of zoomOut, about 0.909, so that steps in and out have the same
  // ratio.
  const zoomIn = (other: PenSetup) => scaleRange(other, 1 / zoomStep)
  const zoomOut = (other: PenSetup) => scaleRange(other, zoomStep)

  const one = { only: () => [pen] }
  // Without `only` in the options the entries fall back to the affected pens.
  const times = (options: { only?: () => PenSetup[] }) => [
    entry(t('graphRangeAllTime'), fitTo('all'), { ...options, staysOpen: true }),
    entry(t('graphRangeWindowTime'), fitTo('window'), { ...options, staysOpen: true }),
    entry(t('graphRangeMarkersTime'), fitTo('marks'), { ...options, staysOpen: true }),
  ]
  const forPen: DropdownMenuItem = {
    label: friendlyName(pen.name),
    children: [
      [
        selected
          ? { label: t('graphRangeFull'), children: times(one) }
          : entry(t('graphRangeFull'), fitTo('all'), one),
        entry(t('graphRangeCentered'), centreRange, one),
      ],
      [
        entry(t('graphRangeZoomIn'), zoomIn, { ...one, staysOpen: true }),
        entry(t('graphRangeZoomOut'), zoomOut, { ...one, staysOpen: true }),
      ],
      [entry(t('graphRangeDefault'), resetRange, one)],
    ],
  }
  if (!selected)
    return [
      [
        entry(t('graphRangeLikeThis'), likeThis),
        entry(t('graphRangeFull'), fitTo('all')),
        entry(t('graphRangeOneScale'), share),
        entry(t('graphRangeCentered'), centreRange),
      ],
      [
        entry(t('graphRangeZoomIn'), zoomIn, { staysOpen: true }),
        entry(t('graphRangeZoomOut'), zoomOut, { staysOpen: true }),
      ],
      [entry(t('graphRangeDefault'), resetRange)],
      [forPen],
    ]

  const heading = (label: string): DropdownMenuItem => ({ label, type: 'label' })
  // The ticks shown are read from the set when the menu is built, while a click changes the set
  // itself.
  const choices = (): DropdownMenuItem[] =>
    pens.map((other) => ({
      type: 'checkbox',
      label: friendlyName(other.name),
      checked: selected.has(other),
      // `void` drops what add and delete return, since the handler gives nothing back.
      onUpdateChecked: (chosen) => void (chosen ? selected.add(other) : selected.delete(other)),
      onSelect: (event) => event.preventDefault(),
    }))
  const choose = (label: string, title: string, ...entries: DropdownMenuItem[]) => ({
    label,
    children: [[heading(title)], choices(), entries],
  })
  // The submenus stay open after an action, so that another selection can follow.
  const stay = { staysOpen: true }
  return [
    [
      {
        label: t('graphRangeLikeThis'),
        children: [
          [heading(t('graphRangeSetValues')), heading(t('graphRangeToSelected'))],
          choices(),
          [entry(t('graphRangeSet'), likeThis, stay)],
        ],
      },
      choose(
        t('graphRangeSetFull'),
        t('graphRangeSelect'),
        heading(t('graphRangeSetFullHeading')),
        ...times({}),
      ),
      choose(
        t('graphRangeOneScale'),
        t('graphRangeSelect'),
        entry(t('graphRangeSetSameScale'), share, stay),
      ),
      choose(
        t('graphRangeCentered'),
        t('graphRangeSelect'),
        entry(t('graphRangeSetZeroOffset'), centreRange, stay),
      ),
    ],
    [
      choose(
        t('graphRangeZoom'),
        t('graphRangeSelect'),
        entry(t('graphRangeZoomInSelected'), zoomIn, stay),
        entry(t('graphRangeZoomOutSelected'), zoomOut, stay),
      ),
    ],
    [
      choose(
        t('graphRangeDefault'),
        t('graphRangeSelect'),
        entry(t('graphRangeSetDefault'), resetRange, stay),
      ),
    ],
    [forPen],
  ]
}
