/** What the model thought, folded unless `isExpanded` or the person opens it. */
export const ThinkingContent = ({ content }: { content: string; isExpanded: boolean }) => (
  <details>
    <summary>Thinking</summary>
    {content}
  </details>
)
