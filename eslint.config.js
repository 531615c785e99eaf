import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/** Keeps a room free of others. Types may come from everywhere. */
const closed = (room, others) => ({
  files: [room],
  rules: {
    'no-restricted-imports': 'off',
    '@typescript-eslint/no-restricted-imports': [
      'error',
      { patterns: [{ group: others.map((name) => `@/${name}`), allowTypeImports: true }] },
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
  closed('src/{base,engine,kit,settings}/**', [
    'editor',
    'features',
    'pages',
    'components',
    'app',
    'web',
    'net',
  ]),
  closed('src/net/**', ['editor', 'features', 'pages', 'components', 'app', 'web', 'kit']),
  // Web pages run in a frame of their own: what belongs to the app would exist there a second time, and empty.
  closed('src/{web,static}/**', ['pages', 'components', 'app', 'kit']),
  closed('src/editor/**', ['features', 'pages', 'app', 'web', 'kit']),
  // Features that web pages read too.
  closed('src/features/{interior/**,share/*.ts}', ['pages', 'app', 'kit']),
  prettier,
)
