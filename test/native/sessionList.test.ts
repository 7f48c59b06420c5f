/*
 * Holds a finger on a session row through raw touch events and checks that the menu it brings up
 * outlives the touch. The hold is done twice with a dismissal between, and the second menu is then
 * used to start a deletion and cancel it.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { it } from 'vitest'

it('keeps the menu of a long press open when the finger is lifted, also the next time', async () => {
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const button = (name: string) => view.getByRole('button', { name, exact: true })
  await button('打开导航').tap()
  // A trial tap only waits until the row can be tapped, so the box is measured once it has stopped
  // moving.
  await button('今日盘面').tap({ trial: true })
  const row = (await button('今日盘面').boundingBox())!

  const device = await view.page().context().newCDPSession(view.page())
  const hold = async () => {
    // No touchEnd is sent until the menu is there, so the lift happens with the menu already open.
    await device.send('Input.dispatchTouchEvent', {
      type: 'touchStart',
      touchPoints: [{ x: row.x + 30, y: row.y + 20 }],
    })
    await view.getByRole('menu').waitFor()
    await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await hold()
  await view.getByRole('button', { name: '关闭会话操作' }).tap({ position: { x: 380, y: 800 } })
  await view.getByRole('menu').waitFor({ state: 'detached' })
  await hold()

  await view.getByRole('menuitem', { name: '删除' }).tap()
  await view.getByText('确认删除“今日盘面”？').waitFor()
  await button('取消').tap()
  await button('今日盘面').tap()
  await button('打开工作区').waitFor()
})
