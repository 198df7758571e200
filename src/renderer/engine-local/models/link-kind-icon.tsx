import Network from 'lucide-react/icons/network'
import Zap from 'lucide-react/icons/zap'

/** What a copy between two Macs travels over. */
export const LinkKindIcon = ({ kind }: { kind: string }) =>
  kind === 'thunderbolt' ? <Zap aria-hidden /> : <Network aria-hidden />
