// First drafts in Traditional Chinese, made from the Simplified texts. Whoever translates sees each beside its row, and
// takes or corrects it: none gets into the catalog unread.
import { keyOf, readTranslations } from './translations.mjs'

/** What Taiwan calls otherwise, beyond what the tables of the library know. */
const WORDS = Object.entries({
  標籤頁: '分頁',
  會話: '工作階段',
  擴展: '擴充功能',
  循環: '迴圈',
  上下文: '脈絡',
  構建: '建置',
  提供商: 'provider',
  提供者: 'provider',
  智能體: '代理',
  智慧體: '代理',
  基準測試: 'benchmark',
  項目: '專案',
  任務: '工作',
  憑據: '憑證',
  密鑰: '金鑰',
  請求頭: '標頭',
  批准: '核准',
  計劃: '排程',
  列表: '清單',
  支持: '支援',
  自定義: '自訂',
  調用: '呼叫',
  採樣: '取樣',
  推理: '推論',
  審計: '稽核',
  時間線: '時間軸',
  快捷鍵: '快速鍵',
  禁用: '停用',
  重置: '重設',
  許可證: '授權',
  身份驗證: '驗證',
  暫無: '尚無',
  未找到: '找不到',
  登錄: '登入',
  臺: '台',
})

/** `convert` changes the script and the words that it knows. */
export const toTaiwan = (convert, text) =>
  WORDS.reduce((words, [mainland, taiwan]) => words.replaceAll(mainland, taiwan), convert(text))
    .replaceAll('“', '「')
    .replaceAll('”', '」')
    .replace(/(\p{Script=Han})(?=[A-Za-z])/gu, '$1 ')
    .replace(/([A-Za-z])(?=\p{Script=Han})/gu, '$1 ')

/** Answers the draft of a text; undefined where the Simplified one is missing too. */
export async function createDraft() {
  const { Converter } = await import('opencc-js')
  const convert = Converter({ from: 'cn', to: 'twp' })
  const simplified = readTranslations('zh-CN')
  return (id, english) => {
    const text = simplified[keyOf(id, english)]
    return text && toTaiwan(convert, text)
  }
}
