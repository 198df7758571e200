import { useEffect, useState } from 'react'

type State = 'connecting' | 'connected' | string

/** Says whether the page reaches its engine. */
export function EngineStatus() {
  const [state, setState] = useState<State>('connecting')
  useEffect(() => {
    let socket: WebSocket | undefined
    window.desktopBridge
      .getAcpUrl()
      .then((url) => {
        if (!url) throw new Error('This window has no engine.')
        socket = new WebSocket(url)
        socket.onopen = () => setState('connected')
        socket.onclose = () => setState('The engine closed the connection.')
      })
      .catch((error: Error) => setState(error.message))
    return () => socket?.close()
  }, [])
  return <p data-testid="engine-status">{state}</p>
}
