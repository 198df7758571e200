import katex from 'katex'
import 'katex/dist/katex.min.css'
import { useLayoutEffect, useRef } from 'react'

/** A formula. What does not parse is shown in place, in red. */
export default function Typeset({ tex, isDisplay }: { tex: string; isDisplay: boolean }) {
  const element = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const options = { displayMode: isDisplay, throwOnError: false, errorColor: '#cc0000', strict: false }
    katex.render(tex, element.current!, options)
  }, [tex, isDisplay])
  return <span ref={element} />
}
