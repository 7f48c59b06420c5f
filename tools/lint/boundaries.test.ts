/*
 * Lints one-line snippets as if they were files below src/, with the project's own ESLint
 * configuration, and compares the rules that complain with the one expected. The path of each row
 * matters as much as its code, since the same line may be allowed in one folder and refused in
 * another.
 */
import { ESLint } from 'eslint'
import { expect, it } from 'vitest'
import { inProject, projectRoot } from '../project'

const eslint = new ESLint({ cwd: projectRoot })

// A row with undefined must pass without any message. Research comes before market in the feature
// order, so market may import its charts; conversation comes before research, so it may not.
it.each([
  ['services/x.ts', "import '@/stores/auth'", 'local/import-direction'],
  ['services/api/x.ts', "import '../../stores/theme'", 'local/import-direction'],
  ['features/a/x.ts', "import '@/components/shell/Main.vue'", 'local/import-direction'],
  ['components/x.ts', "import '@/stores/next'", 'local/import-direction'],
  ['components/x.ts', "import '@/stores/theme'", undefined],
  ['stores/x.ts', "import '@/features/conversation/model/liveRun'", undefined],
  ['features/conversation/model/x.ts', "import '@/stores/next'", 'local/import-direction'],
  ['features/market/x.ts', "import '@/features/research/charts/echarts'", undefined],
  ['features/market/x.ts', "import '../research/workbench/useRuns'", 'local/import-direction'],
  ['features/conversation/x.ts', "import '@/features/research/charts/echarts'", 'local/import-direction'],
  ['stores/x.ts', 'uni.hideLoading()', 'no-restricted-globals'],
  ['components/x.ts', 'window.focus()', 'no-restricted-globals'],
  ['components/x.h5.ts', 'window.focus()', undefined],
  ['platform/x.ts', 'uni.navigateBack()', 'no-restricted-syntax'],
  ['platform/routes/navigation.ts', 'uni.navigateBack()', undefined],
  ['utils/x.ts', "'ab'.match(/(?<=a)b/)", 'no-restricted-syntax'],
])(
  'in %s, `%s` breaks the rule %s',
  async (file, code, rule) => {
    const [{ messages }] = await eslint.lintText(code, { filePath: inProject('src', file) })
    // The whole list is compared, so a second message from another rule fails the row too.
    expect(messages.map(message => message.ruleId)).toEqual(rule ? [rule] : [])
  },
  60_000,
)
