import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { FleetTable } from './fleet-table.tsx'

test('a node can be called like what every object knows', () => {
  const fleet = renderToStaticMarkup(
    <FleetTable
      deviceOrder={['constructor', 'toString']}
      workingByDevice={{}}
      alsoRunningByDevice={{}}
      live={false}
      developer={false}
      nodeStatus={{}}
      unattributed={[]}
      history={{}}
      plan={[]}
      deviceNotes={{ byDevice: {}, fleet: [] }}
      busyUnknownNodes={[]}
    />,
  )
  expect(fleet.match(/>idle</g)).toHaveLength(2)
})
