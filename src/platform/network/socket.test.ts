import { expect, it, vi } from 'vitest'
import { openSocket } from './socket'

function openOnFakeTask() {
  const fire: Record<string, (event: object) => void> = {}
  const on = (name: string) => (callback: (event: object) => void) => (fire[name] = callback)
  const task = {
    onOpen: on('open'),
    onMessage: on('message'),
    onError: on('error'),
    onClose: on('close'),
    close: vi.fn(),
  }
  vi.mocked(uni.connectSocket).mockReturnValue(task as never)

  const heard: unknown[] = []
  const socket = openSocket(
    { url: 'ws://mirt.localhost' },
    {
      onOpen: () => heard.push('open'),
      onMessage: data => heard.push(data),
      onError: () => heard.push('error'),
      onClose: code => heard.push(code),
    },
  )
  return { fire, task, heard, socket }
}

it('ends once although browsers follow an error with a close', () => {
  const { fire, heard } = openOnFakeTask()
  fire.error({})
  fire.close({ code: 1006 })
  expect(heard).toEqual(['error'])
})

it('closes again, unheard, a socket that opens after it was given up', () => {
  const { fire, task, heard, socket } = openOnFakeTask()
  socket.close()
  fire.open({})
  fire.message({ data: 'late' })
  expect(task.close).toHaveBeenCalledTimes(2)
  expect(heard).toEqual([])
})
