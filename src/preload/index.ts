import { contextBridge, ipcRenderer, webUtils } from 'electron'
import { readAnswer } from '../shared/frame/answer'
import { buildBridge } from './bridge'

const bridge = buildBridge({
  invoke: async (channel, args) => readAnswer(await ipcRenderer.invoke(channel, ...args)),
  send: (channel, args) => ipcRenderer.send(channel, ...args),
  on(channel, listener) {
    const run = (_event: unknown, ...args: unknown[]) => listener(...args)
    ipcRenderer.on(channel, run)
    return () => {
      ipcRenderer.off(channel, run)
    }
  },
  pathForFile: file => webUtils.getPathForFile(file as unknown as File),
})

contextBridge.exposeInMainWorld('quorl', bridge)
