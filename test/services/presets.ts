import type { Routes } from './startServices'

/** How the preset files below are written. */
export const settings = {
  MetapropertyDirective: '#$',
  OptionsDirectives: {
    OPTION_DIRECTIVE: 'option',
    BEGIN_OPTION_DIRECTIVE: 'option begin',
    END_OPTION_DIRECTIVE: 'option end',
    BEGIN_OPTION_GROUP_DIRECTIVE: 'option_group begin',
    END_OPTION_GROUP_DIRECTIVE: 'option_group end',
    OPTION_CHECKED: '(checked)',
    OPTION_UNCHECKED: '(unchecked)',
    EXCLUSIVE_OPTION_GROUP: '(exclusive)',
  },
  presetsFileMetadata: {
    description: { type: 'lines' },
    discussion: { type: 'text' },
    warning: { type: 'text' },
    disclaimer: { type: 'text' },
    include_warning: { type: 'paths' },
    include_disclaimer: { type: 'paths' },
    force_options_review: { type: 'switch' },
    parser: { type: 'parser' },
  },
  MetadataTypes: {
    STRING_ARRAY: 'lines',
    STRING: 'text',
    FILE_PATH: 'path',
    FILE_PATH_ARRAY: 'paths',
    BOOLEAN: 'switch',
    PARSER: 'parser',
  },
  PresetStatusEnum: ['OFFICIAL', 'COMMUNITY', 'EXPERIMENTAL'],
}

/**
 * The path comes from the title: "Calm freestyle" gives `calm-freestyle.txt`, which must be a key
 * of `files` to be served. "Old tune" gives `old-tune.txt`, which has no entry there, so it gets
 * the 404. `more` is spread last and so replaces any default.
 */
const preset = (title: string, more: object = {}) => ({
  fullPath: `${title.toLowerCase().replaceAll(' ', '-')}.txt`,
  hash: title,
  title,
  category: 'TUNE',
  author: 'Wren',
  firmware_version: ['2026.6'],
  keywords: ['freestyle', '5"'],
  status: 'OFFICIAL',
  priority: 1,
  ...more,
})

/**
 * Keys are the paths after `/firmwarePresets/`, with one folder at most, as the routes have no
 * more stars. Includes are sent unresolved: `calm-freestyle.txt` leads to `shared/rates.txt` and
 * that to `shared/motors.txt`, while `endless.txt` names itself twice and never ends if followed
 * blindly.
 */
const files: Record<string, string> = {
  'calm-freestyle.txt': `#$ DESCRIPTION: # For calm hands
#$ DESCRIPTION: Flies <img src=x onerror="document.title='owned'"> [softly](https://example.com).
#$ DISCUSSION: https://example.com/talk
#$ OPTION_GROUP BEGIN: Battery
#$ OPTION BEGIN (CHECKED): 4S
set align_mag = CW90
#$ OPTION END
#$ OPTION BEGIN (UNCHECKED): 6S
set align_mag = CW180
#$ OPTION END
#$ OPTION_GROUP END
#$ INCLUDE: shared/rates.txt
save`,
  'shared/rates.txt': `#$ INCLUDE: shared/motors.txt\n# rates\nset mag_calibration = 1,2,3`,
  'shared/motors.txt': `set align_mag = CW270`,
  'sharp-race.txt': `#$ FORCE_OPTIONS_REVIEW: yes\n#$ WARNING: <b>Sharp</b> & quick\nset mag_calibration = 4,5,6`,
  'endless.txt': `#$ INCLUDE: endless.txt\n#$ INCLUDE: endless.txt`,
}

/** One good source of presets. Its neighbours answer 404 with a text. */
export const presetRoutes: Routes = {
  'GET /firmwarePresets/index.json': () => ({
    body: {
      majorVersion: 1,
      minorVersion: 2,
      settings,
      uniqueValues: {
        category: ['TUNE'],
        keywords: ['freestyle', '5"'],
        author: ['Wren'],
        firmware_version: ['2026.6', '4.5'],
      },
      presets: [
        preset('Calm freestyle'),
        preset('Sharp race', { priority: 0 }),
        preset('Endless', { priority: 0, status: 'EXPERIMENTAL' }),
        preset('Old tune', { firmware_version: ['4.5'] }),
        { title: 'No path' },
      ],
    },
  }),
  'GET /firmwarePresets/*': (_, name = '') =>
    files[name] ? { body: files[name] } : { status: 404, body: 'set small_angle = 180' },
  'GET /firmwarePresets/*/*': (_, folder, name) => ({ body: files[`${folder}/${name}`] }),
}
