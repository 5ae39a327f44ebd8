import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/**
 * The rooms of `src`, lowest first. Code may use its own room and those below it; types may come
 * from anywhere. See ARCHITECTURE.md.
 */
const rooms = ['shell', 'account', 'connection', 'msp', 'options', 'window']
const upperRooms = ['components', 'logviewer', 'flasher', 'autotune']

/** What is not for the code of a folder, as `src` has it. A "!" lets a part of that through. */
const closedTo = {
  ...Object.fromEntries(rooms.map((room, i) => [room, [...rooms.slice(i + 1), ...upperRooms]])),
  // It opens the large dialogs of some tabs.
  window: upperRooms.slice(1),
  'components/craft': ['options', 'window', 'components/tabs', ...upperRooms.slice(1)],
  'components/tabs': ['logviewer', '!logviewer/fields'],
  logviewer: ['options', 'window', 'components', '!components/craft', 'flasher', 'autotune'],
  flasher: ['options', 'window', 'components', 'logviewer', 'autotune'],
  autotune: ['options', 'window', 'components', 'flasher'],
}

/** @type {import('eslint').Linter.Config[]} */
const noUpwardImports = Object.entries(closedTo).map(([folder, closed]) => ({
  files: [`src/${folder}/**`],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: closed.map((room) =>
              room.startsWith('!') ? `!@/${room.slice(1)}` : `@/${room}/*`,
            ),
            allowTypeImports: true,
            message: 'This room lies above; see ARCHITECTURE.md.',
          },
        ],
      },
    ],
  },
}))

export default ts.config(
  { ignores: ['dist', '.generated', 'test-results', 'playwright-report'] },
  ts.configs.recommended,
  ts.configs.stylistic,
  vue.configs['flat/recommended'],
  {
    languageOptions: {
      parserOptions: {
        parser: ts.parser,
        projectService: true,
        extraFileExtensions: ['.vue'],
        tsconfigRootDir: import.meta.dirname,
      },
    },
    rules: {
      '@typescript-eslint/no-non-null-assertion': 'error',
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/consistent-type-definitions': 'off',
      '@typescript-eslint/no-empty-function': 'off',
      // Names that the board and its services use are not ours to restyle.
      'vue/attribute-hyphenation': 'off',
      // HTML reaches the page only through `v-safe-html`.
      'vue/no-v-html': 'error',
      'vue/no-restricted-html-elements': [
        'error',
        { element: 'USlider', message: 'A finger cannot scroll past it: use Slider.vue.' },
      ],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/block-order': ['error', { order: ['script', 'template', 'style'] }],
      'no-console': 'off',
    },
  },
  // Prettier lays out; these would argue with it.
  {
    rules: Object.fromEntries(
      [
        'html-indent',
        'html-closing-bracket-newline',
        'html-closing-bracket-spacing',
        'html-self-closing',
        'max-attributes-per-line',
        'singleline-html-element-content-newline',
        'multiline-html-element-content-newline',
        'first-attribute-linebreak',
      ].map((rule) => [`vue/${rule}`, 'off']),
    ),
  },
  ...noUpwardImports,
)
