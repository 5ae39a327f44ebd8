import { readFileSync } from 'node:fs'

/** Where the license of a package stands that the build contains without a script of it. */
const others = {
  'Inter, the font': '../node_modules/@fontsource-variable/inter/LICENSE',
  // Its package brings no license.
  'Lucide, the icons': './licenses/lucide.txt',
}

const fileName = 'licenses.md'

/** For `build.license`, which lists the packages of all scripts. */
export const license = { fileName }

/** Adds those to the list. @returns {import('vite').Plugin} */
export const otherLicenses = () => ({
  name: 'other-licenses',
  apply: 'build',
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const list = bundle[fileName]
      if (list?.type !== 'asset') throw new Error(`The build has made no ${fileName}`)
      for (const [name, file] of Object.entries(others)) {
        list.source += `\n## ${name}\n\n${readFileSync(new URL(file, import.meta.url), 'utf8')}`
      }
    },
  },
})
