import { serve } from '../serve.ts'
import { WebBrowser } from './web-browser.ts'
import { createWebSearchServer } from './web-search-server.ts'

const browser = new WebBrowser()
serve(
  () => createWebSearchServer(browser),
  () => browser.close(),
)
