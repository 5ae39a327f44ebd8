import { onScopeDispose, reactive } from 'vue'
import { getConfig, setConfig } from './settings'

export const DarkTheme = { dark: 0, light: 1, automatic: 2 } as const
export type DarkTheme = (typeof DarkTheme)[keyof typeof DarkTheme]
export type ColorTheme = 'yellow' | 'amber' | 'contrast'

const systemPrefersDark = () => matchMedia('(prefers-color-scheme: dark)')

export const darkThemeController = reactive({
  configSetting: undefined as DarkTheme | undefined,
  enabled: false,

  isDarkThemeEnabled(answer: (dark: boolean) => void) {
    const { configSetting } = darkThemeController
    answer(
      configSetting === DarkTheme.dark ||
        (configSetting === DarkTheme.automatic && systemPrefersDark().matches),
    )
  },
  apply() {
    darkThemeController.isDarkThemeEnabled((dark) =>
      dark ? darkThemeController.applyDark() : darkThemeController.applyNormal(),
    )
  },
  applyDark() {
    document.documentElement.classList.add('dark')
    darkThemeController.enabled = true
  },
  applyNormal() {
    document.documentElement.classList.remove('dark')
    darkThemeController.enabled = false
  },
  /** Follows the system, if that is what the pilot wants. */
  autoSet() {
    if (darkThemeController.configSetting === DarkTheme.automatic) darkThemeController.apply()
  },
  setConfig(setting: DarkTheme) {
    if (setting === darkThemeController.configSetting) return
    darkThemeController.configSetting = setting
    darkThemeController.apply()
  },
})

export const setDarkTheme = (setting: DarkTheme) => darkThemeController.setConfig(setting)

/** Shows a colour theme. The contrast theme is always dark. */
export function setColorTheme(theme: ColorTheme): void {
  document.body.dataset.theme = theme
  if (theme === 'contrast') {
    setDarkTheme(DarkTheme.dark)
    setConfig({ darkTheme: DarkTheme.dark })
  }
}

export function applyStoredTheme(): void {
  const { darkTheme } = getConfig('darkTheme')
  setDarkTheme(typeof darkTheme === 'number' ? (darkTheme as DarkTheme) : DarkTheme.automatic)
  setColorTheme(getConfig<'colorTheme', ColorTheme>('colorTheme', 'yellow').colorTheme)
  systemPrefersDark().addEventListener('change', darkThemeController.autoSet)
}

/**
 * A colour of the theme, for what is drawn on a canvas. Read where the colour themes are set, which
 * is below the root.
 */
export const readCssVariable = (name: string, fallback = '#000000'): string =>
  getComputedStyle(document.body).getPropertyValue(name).trim() || fallback

/** Tells when a page is dark, light or in other colours than before, until stopped. */
function watchLook(page: Document, tell: () => void): () => void {
  const observer = new MutationObserver(tell)
  observer.observe(page.documentElement, { attributeFilter: ['class'] })
  observer.observe(page.body, { attributeFilter: ['data-theme'] })
  return () => observer.disconnect()
}

/** Draws anew what does not follow the theme by itself, for as long as the component lives. */
export const onLookChange = (redraw: () => void): void =>
  onScopeDispose(watchLook(document, redraw))

/** Keeps a window that the application opened in the look of the main one, until stopped. */
export function mirrorTheme(source: Document, target: Document): () => void {
  const copy = () => {
    const dark = source.documentElement.classList.contains('dark')
    target.documentElement.classList.toggle('dark', dark)
    const { theme } = source.body.dataset
    if (theme) target.body.dataset.theme = theme
    else delete target.body.dataset.theme
  }
  copy()
  return watchLook(source, copy)
}
