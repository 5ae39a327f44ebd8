/*
 * Keeps classes on the body in step with the device: the shell is looked up once, keyboard and
 * screen size follow events. The listeners are never removed, so one call per page is enough.
 */
import { isAndroidShell } from '@/shell/platform'
import { compactQuery } from './screenSizes'

const takesText = (target: EventTarget | null) =>
  target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]')

/** The classes by which the style sheets know the mobile shell, its keyboard and small screens. */
export function followPageClasses(): void {
  const { classList } = document.body
  classList.toggle('mobile-app-shell', isAndroidShell())
  if (isAndroidShell()) {
    document.addEventListener('focusin', ({ target }) => {
      if (takesText(target)) classList.add('keyboard-visible')
    })
    document.addEventListener('focusout', () => classList.remove('keyboard-visible'))
  }

  const compact = matchMedia(compactQuery)
  // Called once directly, since `change` reports only later changes.
  const follow = () => classList.toggle('compact-header-layout', compact.matches)
  follow()
  compact.addEventListener('change', follow)
  addEventListener('resize', follow)
}
