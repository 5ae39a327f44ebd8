import vue from 'eslint-plugin-vue'
import { defineConfig } from 'eslint/config'
import ts from 'typescript-eslint'

/**
 * The rooms of `src`, in the order of ARCHITECTURE.md. Code may use its own room and those before it;
 * types may come from anywhere.
 */
const rooms = [
  'shell',
  'account',
  'connection',
  'msp/protocol',
  'msp/board',
  'msp/flash',
  'msp/messages',
  'msp/cli',
  'msp/tuning',
  'msp/session',
  'components/craft',
  'flasher',
  'logviewer',
  'logviewer/player',
  'logviewer/flight3d',
  'logviewer/video',
  'logviewer/viewer',
  'autotune',
  'options',
  'window',
  'components/tabs',
]

/**
 * Where a room lies within another one, ESLint goes by the later entry, which is its own.
 * @type {import('eslint').Linter.Config[]}
 */
const roomOrder = rooms.slice(0, -1).map((room, i) => {
  const [folder] = room.split('/')
  const later = rooms.slice(i + 1).map((other) => other.replace(`${folder}/`, ''))
  return {
    files: [`src/${room}/**`],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              // From "@" or from here: "../viewer/" is a way, too.
              regex: `^(@|[./]+)/(${folder}/)?(${later.join('|')})/`,
              allowTypeImports: true,
              message: 'This room comes later in ARCHITECTURE.md.',
            },
          ],
        },
      ],
    },
  }
})

export default defineConfig(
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
  ...roomOrder,
)
