import { useEffect, useState } from 'react'
import { walkFolder } from './file-walk.ts'
import { listSlashCommandItems, listVevevMentionItems, type MentionItem } from './mention-item.ts'

const USERS_FOLDERS: Partial<Record<string, string>> = { win32: 'C:\\Users', linux: '/home' }

/** What can be looked up; none while it is being read. Nothing is remembered: files come and go. */
export function useMentionItems(
  wanted: 'commands' | 'things' | undefined,
  workingDir: string,
  sessionId: string,
): MentionItem[] | undefined {
  const [items, setItems] = useState<MentionItem[]>()

  useEffect(() => {
    if (!wanted) return
    let isOver = false
    const read = async () => {
      if (wanted === 'commands') return listSlashCommandItems(workingDir, sessionId)
      const { desktopBridge } = window
      const folder = workingDir || (USERS_FOLDERS[desktopBridge.platform] ?? '/Users')
      const walk = { list: desktopBridge.listFolder, isOver: () => isOver }
      const found = [listVevevMentionItems(workingDir, sessionId).catch(() => []), walkFolder(folder, walk)]
      return (await Promise.all(found)).flat()
    }
    const failed = (error: unknown): MentionItem[] => {
      console.error('Error loading popover items:', error)
      return []
    }
    void read()
      .catch(failed)
      .then((found) => isOver || setItems(found))
    return () => {
      isOver = true
      setItems(undefined)
    }
  }, [wanted, workingDir, sessionId])

  return items
}
