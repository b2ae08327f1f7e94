/*
 * Combines the recommended TypeScript and Vue rules with the project's own, then narrows or
 * extends them by folder: server and scripts may log freely, and `rules` may not import `vue`,
 * `vant` or `libsql`.
 */
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import importLayers from './scripts/importLayers.mjs'

/**
 * Later entries override earlier ones, so the exception for `no-console` must follow the general
 * rule, and prettier comes last to switch off rules that conflict with its formatting.
 */
export default ts.config(
  { ignores: ['dist', 'data', 'node_modules'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    rules: {
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'no-restricted-syntax': [
        'error',
        {
          selector: 'ObjectExpression > SpreadElement > ObjectExpression',
          message: 'Write the properties without the spread, which hides misspelt ones from the type check.',
        },
      ],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  { files: ['server/**', 'scripts/**'], rules: { 'no-console': 'off' } },
  { files: ['{rules,src,server}/**'], plugins: { importLayers }, rules: { 'importLayers/imports': 'error' } },
  { files: ['rules/**'], rules: { 'no-restricted-imports': ['error', 'vue', 'vant', 'libsql'] } },
  prettier,
)
