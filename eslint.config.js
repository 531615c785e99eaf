import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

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
  // Rooms that every side uses must stay free of the app's side.
  {
    files: ['src/base/**', 'src/engine/**', 'src/settings/**', 'src/kit/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: ['@/features/*', '@/plugins/*', '@/o-tools/*', '@/web/*', '@/net/*', '@/pages/*'] },
      ],
    },
  },
  {
    files: ['src/web/**', 'src/static/**'],
    rules: { 'no-restricted-imports': ['error', { patterns: ['@/plugins/*', '@/o-tools/*', '@/pages/*'] }] },
  },
  prettier,
)
