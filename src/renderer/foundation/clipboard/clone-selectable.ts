/** Returns a copy of what a range contains, without labels, buttons and hidden elements that the user can't select. */
export function cloneSelectable(range: Range): DocumentFragment {
  const copy = range.cloneContents()
  for (const element of copy.querySelectorAll('.select-none, [hidden], [inert]')) element.remove()
  return copy
}
