import { serve } from '../serve'
import { WebBrowser } from './web-browser'
import { createWebSearchServer } from './web-search-server'

const browser = new WebBrowser()
void serve(createWebSearchServer(browser), () => browser.close())
