/*
 * Builds the lint rules for the whole project as one ordered list. For a file that several entries
 * match, a later entry overrides an earlier one on the same rule, so the recommended sets come
 * first and the project's own choices after them. `prettier` stands last because it turns off
 * rules about formatting, including any that the sets above have switched on. Restrictions for
 * `src/` are entries of their own, since each has different exceptions.
 */
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import prettier from 'eslint-config-prettier'

/**
 * The rule has to know which expressions are promises, so the parser loads the types of
 * `tsconfig.json`. Files matched here must belong to that project, or parsing them fails.
 * `options` adds to the parser's settings, as `.vue` needs.
 */
const promises = (files, options) => ({
  files: [files],
  languageOptions: { parserOptions: { project: 'tsconfig.json', ...options } },
  rules: { '@typescript-eslint/no-floating-promises': 'error' },
})

/**
 * An entry with nothing but `ignores` applies to the whole run; beside `files`, as further down,
 * it only narrows that entry.
 */
export default ts.config(
  { ignores: ['dist', 'node_modules', 'android', 'ios', 'tests/shots'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  // Apart: beside other kinds of files, TypeScript is read much more slowly.
  promises('**/*.ts'),
  promises('**/*.vue', { extraFileExtensions: ['.vue'] }),
  {
    rules: {
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/consistent-type-imports': 'error',
      eqeqeq: ['error', 'smart'],
      'no-restricted-syntax': [
        'error',
        {
          selector: 'ObjectExpression > SpreadElement > ObjectExpression',
          message: 'Write the fields plainly: inside a spread nobody notices one that does not exist.',
        },
      ],
      'no-implied-eval': 'error',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/block-lang': ['error', { script: { lang: 'ts' } }],
      'vue/component-api-style': ['error', ['script-setup']],
      'vue/no-v-html': 'error',
    },
  },
  // Only the platform layer talks to the phone's plugins, so that everything else runs in a browser and in tests.
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/core/platform/**', 'src/data/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            { group: ['@capacitor/*', '@capacitor-community/*'], message: 'Use src/core/platform.' },
          ],
        },
      ],
    },
  },
  // The web view of iOS 15.4 lacks them, and the types of a browser don't tell.
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-properties': [
        'error',
        { object: 'URL', property: 'canParse' },
        { object: 'URL', property: 'parse' },
        { object: 'AbortSignal', property: 'any' },
        { object: 'AbortSignal', property: 'timeout' },
        { object: 'Response', property: 'json' },
        { property: 'checkVisibility' },
        { property: 'showPopover' },
        { property: 'startViewTransition' },
      ],
    },
  },
  { files: ['**/*.{js,mjs}'], languageOptions: { globals: { process: 'readonly', console: 'readonly' } } },
  prettier,
)
