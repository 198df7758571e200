const { contextBridge, ipcRenderer, webUtils } = require('electron')

contextBridge.exposeInMainWorld('bridge', {
  argument: process.argv.at(-1),
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  ask: (channel) => ipcRenderer.sendSync(channel),
  note: (text) => ipcRenderer.send('note', text),
  on: (channel, listener) => void ipcRenderer.on(channel, (_event, ...values) => listener(...values)),
  pathOf: (file) => webUtils.getPathForFile(file),
  list: [1, { deep: true }],
})
