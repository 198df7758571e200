// The least that the frame can show: one window with an empty page. Vesk's start is measured against it.
const { app, BrowserWindow } = require('electron')

app.setPath('userData', process.env.MARLO_USER_DATA_DIR)
app.whenReady().then(async () => {
  await new BrowserWindow({ show: true }).loadURL('data:text/html,<title>Empty</title>')
  console.log('reported ready')
})
