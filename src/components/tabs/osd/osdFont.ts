import { computed, shallowRef } from 'vue'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { fileAccess, unlessClosed } from '@/shell/files'
import { t } from '@/shell/i18n'
import { appUrl } from '@/shell/platform'
import {
  glyphCount,
  glyphFieldSize,
  glyphSize,
  glyphToSvgDataUrl,
  parseMCMFontFile,
} from './fontFile'
import type { OsdFont } from './fontFile'

/** The fonts that come with the application. */
export const FONT_TYPES = [
  { file: 'default', text: 'osdSetupFontTypeDefault' },
  { file: 'bold', text: 'osdSetupFontTypeBold' },
  { file: 'large', text: 'osdSetupFontTypeLarge' },
  { file: 'extra_large', text: 'osdSetupFontTypeLargeExtra' },
  { file: 'dravolinex', text: 'osdSetupFontTypeDravolinex' },
  { file: 'digital', text: 'osdSetupFontTypeDigital' },
  { file: 'clarity', text: 'osdSetupFontTypeClarity' },
  { file: 'vision', text: 'osdSetupFontTypeVision' },
  { file: 'impact', text: 'osdSetupFontTypeImpact' },
  { file: 'impact_mini', text: 'osdSetupFontTypeImpactMini' },
  { file: 'FBsmallone', text: 'osdSetupFontTypeFBSmallOne', fbOsdSmallFont: true },
] as const

/** One for the whole application. A font is replaced as a whole, and so are its pictures. */
const font = shallowRef<OsdFont>()
const pictures = computed(() => ({ of: font.value, urls: [] as string[] }))

/** Whichever font was asked for last is shown, even if one before it takes longer. */
let latest: symbol
/** Tells, once the font that was asked for is there or has failed, whether it is there. */
let pending = Promise.resolve(true)

export const isPreset = (name: string) => FONT_TYPES.some(({ file }) => file === name)
const fits = (preset: object, needsSmall: boolean) => 'fbOsdSmallFont' in preset === needsSmall

function use(next: OsdFont) {
  latest = Symbol(next.name)
  font.value = next
}

async function fetchPreset(file: string) {
  const request = (latest = Symbol(file))
  const answer = await fetch(appUrl(`resources/osd/2/${file}.mcm`))
  const parsed = parseMCMFontFile(file, await answer.text())
  if (request === latest) use(parsed)
}

export const FONT = {
  /** None until one has been loaded. */
  font,

  /** The address of a glyph's picture. */
  draw(code: number): string {
    const { of, urls } = pictures.value
    return of ? (urls[code] ??= glyphToSvgDataUrl(of, code)) : ''
  },

  /** Fails when the font cannot be had; the one before it stays. */
  loadPreset(file: string): Promise<void> {
    const loading = font.value?.name === file ? Promise.resolve(use(font.value)) : fetchPreset(file)
    const outcome = loading.then(
      () => true,
      () => false,
    )
    pending = outcome
    // Only who waits for it is stopped: the font before stays, and can be uploaded deliberately.
    void outcome.then(() => {
      if (pending === outcome) pending = Promise.resolve(true)
    })
    return loading
  },
  settled: () => pending,
  use,

  /** The screen has room for one size of characters. The pilot's own font stays whatever its size. */
  async loadFitting(needsSmall: boolean): Promise<void> {
    const name = font.value?.name
    const preset = FONT_TYPES.find(({ file }) => file === name)
    if (name !== undefined && (!preset || fits(preset, needsSmall))) return
    const fitting = FONT_TYPES.find((one) => fits(one, needsSmall)) ?? FONT_TYPES[0]
    await FONT.loadPreset(fitting.file).catch((error) =>
      console.warn('Failed to load default OSD font:', error),
    )
  },

  /** Gives false when the pilot chose no file. */
  async openFontFile(): Promise<boolean> {
    const type = t('fileSystemPickerFiles', { typeof: 'MCM' })
    const file = await unlessClosed(fileAccess.pickOpenFile(type, '.mcm', 'osd-font-file'))
    if (!file) return false
    // Never to be taken for the preset of the same name.
    use(parseMCMFontFile('custom', await fileAccess.readFile(file)))
    return true
  },

  /** Writes every glyph. The first that fails or is refused ends it. */
  async upload({ bytes }: OsdFont, onProgress: (percent: number) => void): Promise<void> {
    for (let glyph = 0; glyph < glyphCount; glyph++) {
      onProgress((glyph / glyphCount) * 100)
      const start = glyph * glyphFieldSize
      await mspHelper.command(MspCode.MSP_OSD_CHAR_WRITE, [
        glyph,
        ...bytes.subarray(start, start + glyphSize),
      ])
    }
    onProgress(100)
  },
}
