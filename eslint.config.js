import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** Forbids the files of a folder to import from other folders of `src`. Type imports are allowed. */
const forbidImports = (files, folders) => ({
  files: [files],
  rules: {
    'no-restricted-imports': 'off',
    '@typescript-eslint/no-restricted-imports': [
      'error',
      { patterns: [{ group: folders.map((name) => `@/${name}`), allowTypeImports: true }] },
    ],
  },
})

export default ts.config(
  { ignores: ['dist', '.data', 'test-results', 'playwright-report'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      'no-undef': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
    },
  },
  forbidImports('src/{base,engine,kit,settings}/**', [
    'editor',
    'features',
    'pages',
    'components',
    'app',
    'web',
    'net',
  ]),
  forbidImports('src/net/**', ['editor', 'features', 'pages', 'components', 'app', 'web', 'kit']),
  // Web pages run in their own frame. Modules of the app would be loaded there a second time, without the app's state.
  forbidImports('src/{web,static}/**', ['pages', 'components', 'app', 'kit']),
  forbidImports('src/editor/**', ['features', 'pages', 'app', 'web', 'kit']),
  // Web pages use these features too.
  forbidImports('src/features/{interior/**,share/*.ts}', ['pages', 'app', 'kit']),
  prettier,
)
