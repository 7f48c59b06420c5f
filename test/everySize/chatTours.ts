/*
 * Walks a visitor through signing in, the chat, the workbench and the files, written as data for
 * the sweep to play. Views run in the order they are written, and each starts from what the one
 * before left: an open menu, a sent message, a chosen tab. A view that may find a layer in its way
 * calls `escape` first. Moving or dropping a view can therefore break those after it.
 */
import { SIGN_IN_ROUTE } from '@test/harness/builds'
import { readingTime } from '@test/support/readingTime'
import { signedInAt, type Tour } from './visitor'

const signIn: Tour = {
  name: 'the sign-in',
  start: { route: SIGN_IN_ROUTE },
  views: {
    password: ({ sees }) => sees('忘记密码？'),
    async code({ find, sees }) {
      await find('link', '验证码登录').click()
      await sees('获取验证码')
    },
    async 'registration with its errors'({ find, press, sees }) {
      await find('link', /立即注册/).click()
      // Nothing has been filled in, so sending the form brings out its error text.
      await press('注册')
      await sees('请输入6位验证码')
    },
    async agreement({ find, sees }) {
      await find('link', /隐私政策/).click()
      await sees('附录：定义')
    },
  },
}

const chat: Tour = {
  name: 'the chat',
  start: { ...signedInAt(), gatewayOptions: { agentPaceMs: 0 } },
  views: {
    landing: ({ sees }) => sees('完整说明'),
    async example({ press, sees }) {
      await press(/示例说明$/)
      await sees('使用此示例')
    },
    async models({ escape, press, find }) {
      await escape()
      await press(/^选择模型与思考强度/)
      await find('radio', /DeepSeek Test/).waitFor()
    },
    async context({ escape, press, find }) {
      await escape()
      await press(/^上下文与压缩设置/)
      await find('slider', '自动压缩阈值').waitFor()
    },
    async suggestions({ escape, find }) {
      await escape()
      await find('textbox', '消息内容').pressSequentially('@')
      await find('option', /./).waitFor()
    },
    async questions({ find, press, sees }) {
      // `fill` replaces the whole text, so the `@` typed for the suggestions is not sent along.
      await find('textbox', '消息内容').fill('演示')
      await press('发送')
      await sees('等待你的选择')
      await find('radio', /./).waitFor()
    },
    async 'results beside the answer'({ page, find, press }) {
      await find('radio', /./).click()
      await readingTime()
      await find('checkbox', /./).click()
      await press(/^提交/)
      // Being in the document is enough here: `attached` also holds for an element that is hidden.
      await page.getByText('月度市场统计概览').first().waitFor({ state: 'attached' })
      await page.getByLabel('查看运行详情').waitFor({ state: 'attached' })
    },
    async answer({ page, find, press }) {
      const opener = find('button', '打开工作区')
      // `isVisible` answers at once, without waiting. One of the two buttons has to be there
      // first, or a slow page would pass for an open workspace. After that a visible opener means
      // the workspace is closed already.
      await opener.or(find('button', '收起工作区')).first().waitFor()
      if (!(await opener.isVisible())) await press('收起工作区')
      await page.getByLabel('通用工作台').waitFor({ state: 'hidden' })
    },
    async costs({ press, sees }) {
      await press('查看运行详情')
      await sees('模型费用')
    },
    async process({ escape, press, sees, unfoldAll }) {
      await escape()
      await press(/^用时/)
      await sees('读取的图片快照')
      // Each pass counts again after every press, so it also opens what its own presses brought
      // up. The second pass comes later and reaches buttons that the first one uncovered.
      await unfoldAll(/，展开详情$/)
      await unfoldAll(/展开或收起详情$/)
    },
    async 'message editor'({ press, find }) {
      await press('编辑消息')
      await find('textbox', '编辑消息内容').waitFor()
    },
    async 'selected conversations'({ pressOnPhone, press, sees }) {
      // From 760 px up this does nothing, and the next button has to be there without the drawer.
      await pressOnPhone('打开导航')
      await press('多选会话')
      await sees('已选 0 项')
    },
  },
}

const workbench: Tour = {
  name: 'the workbench',
  start: signedInAt('session_id=session-2'),
  views: {
    async 'strategy beside the chat'({ press, sees }) {
      await press('打开工作区')
      await sees('夏普比率')
    },
    async 'its settings'({ tab, page }) {
      await tab('参数设置')
      await page.locator('.code-editor').filter({ visible: true }).waitFor()
    },
    async file({ tab, sees }) {
      await tab('momentum.py')
      await sees('momentum_rank')
    },
    async sandbox({ press, sees }) {
      await press(/沙箱状态与资源/)
      await sees('预热环境')
    },
    async 'sandbox settings'({ escape, press, sees }) {
      await escape()
      await press('沙箱设置')
      await sees('1 分钟')
    },
    async 'tab menu'({ escape, find }) {
      await escape()
      await find('tab', 'momentum.py').click({ button: 'right' })
      await find('menu', '标签操作').waitFor()
    },
    async navigator({ escape, find, tab, sees }) {
      await escape()
      // Pressed only where there is such a switcher; without one the directory has to show by
      // itself.
      if (await find('tablist', '沙箱工作区视图').isVisible()) await tab('文件')
      await sees('工作目录')
    },
  },
}

const files: Tour = {
  name: 'the files',
  start: signedInAt('section=files'),
  views: {
    async menu({ press, find }) {
      await press('文件操作 data')
      await find('menuitem', '重命名').waitFor()
    },
    async renaming({ find }) {
      // Needs the menu that the view before left open.
      await find('menuitem', '重命名').click()
      await find('button', '确定').waitFor()
    },
    async markdown({ press, sees }) {
      await press('取消')
      await press('AGENTS.md')
      await sees('工作区说明')
    },
    async table({ pressOnPhone, press, sees }) {
      await pressOnPhone('返回文件列表')
      await press('数据')
      await press('行情.csv')
      await sees(/^记录 1–/)
    },
    async document({ pressOnPhone, press, page }) {
      await pressOnPhone('返回文件列表')
      await press('报告')
      await press('年报.pdf')
      await page.getByLabel('文件预览').filter({ visible: true }).waitFor()
    },
  },
}

export const ChatTours = [signIn, chat, workbench, files]
