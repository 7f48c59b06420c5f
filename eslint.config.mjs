/*
 * Builds the ESLint flat configuration that keeps web-only code out of the shared sources. The
 * constants above the export describe names, tags and syntax to forbid, `restrict` packs them into
 * rule settings, and the export assigns them to groups of files by path. When several entries
 * match a file, the last one to set a rule replaces its options as a whole instead of adding to
 * them. The order of the entries therefore matters, and each entry has to repeat every restriction
 * that should still hold for its files.
 */
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import { importDirection } from './tools/lint/importDirection.mjs'

// Most of these rules catch what the three builds accept in silence and a phone then refuses.

const SOURCE = 'src/**/*.{ts,vue}'
const TESTS = '**/*.test.ts'
const WEB_TWINS = 'src/**/*.h5.{ts,vue}'
const PLATFORM = 'src/platform/**'
const NAVIGATION = 'src/platform/routes/navigation.ts'

/**
 * The trim matters for the multi-line list below: without it, the line breaks at both ends would
 * yield empty names.
 */
const words = text => text.trim().split(/\s+/)

/**
 * These feed no-restricted-globals, which reports references to the global only; a local variable
 * that happens to be called `plus` passes.
 */
const platformNames = words('uni plus wx weex getApp getCurrentPages').map(name => ({
  name,
  message: 'Only src/platform talks to the platform.',
}))

const browserNames = words(`
  window document navigator location history localStorage sessionStorage matchMedia getComputedStyle performance
  fetch XMLHttpRequest WebSocket URL URLSearchParams AbortController Blob File FileReader crypto Intl
  TextEncoder TextDecoder atob btoa structuredClone queueMicrotask requestAnimationFrame cancelAnimationFrame
  ResizeObserver IntersectionObserver MutationObserver
`).map(name => ({ name, message: 'Missing outside the web: use src/platform or a .h5 twin.' }))

const webOnlyTags = words('component transition transition-group keep-alive teleport suspense svg div span p a img')

/**
 * Matches the pattern of regex literals: /(?<=a)b/ and /(?<!a)b/ are reported, while a named group
 * such as /(?<year>\d+)/ is not, because neither = nor ! follows the <.
 */
const lookbehind = {
  selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]',
  message: 'A lookbehind stops the whole app on iOS before 16.4.',
}
/**
 * The import check looks at the exported name, so `h as create` is caught too. It does not look at
 * the module, so an `h` imported from anywhere is reported.
 */
const webOnlySyntax = [
  { selector: 'ImportExpression', message: 'import() works on the web only.' },
  {
    selector: 'ImportSpecifier[imported.name=/^(h|defineAsyncComponent|Transition|Teleport|KeepAlive|Suspense)$/]',
    message: 'This part of Vue works on the web only.',
  },
]
/**
 * Both uni[name] and uni['request'] count as computed access, so quoting the name does not get
 * past this.
 */
const computedCall = {
  selector: "MemberExpression[object.name='uni'][computed=true]",
  message: 'Write uni.name literally: the web build contains only the calls it finds.',
}
const pageChange = {
  selector:
    'MemberExpression[object.name=/^(uni|wx)$/][property.name=/^(navigateTo|redirectTo|reLaunch|switchTab|navigateBack)$/]',
  message: 'Change pages through platform/routes/navigation.ts, which carries the transitions.',
}
const buildSettings = {
  selector: "MemberExpression[object.type='MetaProperty'][property.name='env']",
  message: 'Build settings come from platform/config.ts.',
}

/**
 * Gives both rules a value every time. The explicit 'off' is needed because an earlier entry may
 * have forbidden globals for the same file, and leaving the rule out would keep that ban.
 */
const restrict = (syntax, names = []) => ({
  'no-restricted-syntax': ['error', lookbehind, computedCall, ...syntax],
  'no-restricted-globals': names.length > 0 ? ['error', ...names] : 'off',
})

/**
 * For src/platform/share.h5.ts the entries for sources, web twins and platform match in turn, then
 * the one with the nested array, which demands both patterns at once. That last one wins: web-only
 * syntax and globals are allowed, page changes are not. The navigation file comes later still, so
 * that it alone in the platform folder may change pages. Prettier stays at the end to switch off
 * formatting rules that the earlier sets turned on.
 */
export default ts.config(
  { ignores: ['dist/**'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/essential'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    rules: {
      eqeqeq: ['error', 'always', { null: 'ignore' }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      // Pages are named by their routes, and v-html on <view> is how all three platforms show HTML.
      'vue/multi-word-component-names': 'off',
      'vue/no-v-text-v-html-on-component': 'off',
    },
  },

  {
    files: [SOURCE],
    ignores: [TESTS],
    plugins: { local: { rules: { 'import-direction': importDirection } } },
    rules: {
      'local/import-direction': 'error',
      ...restrict([...webOnlySyntax, buildSettings], [...platformNames, ...browserNames]),
    },
  },
  { files: [WEB_TWINS], rules: restrict([buildSettings], platformNames) },
  { files: [PLATFORM], ignores: [TESTS], rules: restrict([...webOnlySyntax, pageChange]) },
  { files: [[PLATFORM, WEB_TWINS]], rules: restrict([pageChange]) },
  { files: [NAVIGATION], rules: restrict(webOnlySyntax) },

  {
    files: ['src/**/*.vue'],
    ignores: [WEB_TWINS],
    rules: {
      'vue/no-restricted-html-elements': [
        'error',
        ...webOnlyTags.map(element => ({ element, message: `<${element}> works on the web only.` })),
      ],
      'vue/no-restricted-syntax': [
        'error',
        {
          selector: "VDirectiveKey[name.name='on'] > VIdentifier.modifiers[name!=/^(stop|prevent|capture|passive)$/]",
          message: 'The mini-program ignores this modifier.',
        },
        {
          selector: 'VAttribute[directive=true][key.name.name=/^(on|bind)$/][key.argument=null]',
          message: 'The mini-program needs attributes and events by name.',
        },
        {
          selector:
            "VStartTag:has(VDirectiveKey[name.name='show']) VAttribute[key.argument.name='style'] > VExpressionContainer > :not(ObjectExpression)",
          message: 'Write it as { property: value }: a text or an empty style undoes v-show in the native app.',
        },
      ],
    },
  },
  // The native shell hands the framework Vue's inner package as well.
  { files: ['test/harness/nativeShell/**'], rules: { 'vue/prefer-import-from-vue': 'off' } },
  prettier,
)
