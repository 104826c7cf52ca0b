// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { copyText } from './copy-text'

afterEach(() => {
  vi.unstubAllGlobals()
  document.body.replaceChildren()
})

test('a copy goes to the system, and what the system says against it reaches the operator', async () => {
  const copy = vi.fn(async () => true)
  vi.stubGlobal('ombrixDesktop', { copyText: copy })
  await copyText('链接')
  expect(copy).toHaveBeenCalledWith('链接')
  copy.mockResolvedValue(false)
  await expect(copyText('链接')).rejects.toThrow('复制失败，请重试')
  copy.mockRejectedValue(new Error('复制内容无效'))
  await expect(copyText('链接')).rejects.toThrow('复制内容无效')
})

test.each([true, false])('a browser without a clipboard copies out of a field: %s', async (works) => {
  const button = document.createElement('button')
  document.body.append(button)
  button.focus()
  let selected = ''
  document.execCommand = () => {
    const field = document.activeElement as HTMLTextAreaElement
    selected = field.value.slice(field.selectionStart, field.selectionEnd)
    return works
  }
  const copied = copyText('http://192.168.1.20/')
  await (works ? copied : expect(copied).rejects.toThrow('复制失败，请重试'))
  expect(selected).toBe('http://192.168.1.20/')
  expect(document.activeElement).toBe(button)
  expect(document.querySelector('textarea')).toBeNull()
})
