import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const nodeCardMessages = defineMessages<{
  fromPool: NoValues
  memNoPeak: NoValues
  memPeakOnly: { peak: string }
  memNeed: { need: string; budget: string }
  memPeak: { peak: string; budget: string }
  memBar: { mac: string }
  usedBy: NoValues
  roleIn: { role: string; rank: number; strategy: string }
  displaces: { names: string }
  detailsModel: { id: string }
  detailsPool: { device: string; model: string }
  actionStart: NoValues
  actionStop: NoValues
  actionOpenRunIt: NoValues
  actionSetUp: NoValues
  pinWay: NoValues
  pinWayNothing: NoValues
  actionDetails: NoValues
  editInPool: NoValues
  actionEdit: NoValues
  more: { name: string }
  keepLoaded: NoValues
  duplicate: NoValues
  showInRunIt: NoValues
  remove: NoValues
  memfreeThisMac: NoValues
}>({
  fromPool: { id: 'nodes.fromPool', defaultMessage: 'from your swarm pool' },
  memNoPeak: { id: 'nodes.memNoPeak', defaultMessage: 'no peak yet' },
  memPeakOnly: { id: 'nodes.memPeakOnly', defaultMessage: 'peak {peak} GB' },
  memNeed: { id: 'nodes.memNeed', defaultMessage: 'needs {need} GB, {budget} GB free' },
  memPeak: { id: 'nodes.memPeak', defaultMessage: '{peak} of {budget} GB' },
  memBar: { id: 'nodes.memBar', defaultMessage: 'Memory on {mac} against its budget' },
  usedBy: { id: 'nodes.usedBy', defaultMessage: 'Used by' },
  roleIn: {
    id: 'nodes.roleIn',
    defaultMessage: '{role} {rank, selectordinal, one {#st} two {#nd} few {#rd} other {#th}} · {strategy}',
  },
  displaces: { id: 'nodes.displaces', defaultMessage: 'Starting it stops {names}' },
  detailsModel: { id: 'nodes.detailsModel', defaultMessage: 'Model: {id}' },
  detailsPool: { id: 'nodes.detailsPool', defaultMessage: 'Swarm pool entry {device}, model name there: {model}' },
  actionStart: { id: 'nodes.actionStart', defaultMessage: 'Start' },
  actionStop: { id: 'nodes.actionStop', defaultMessage: 'Stop' },
  actionOpenRunIt: { id: 'nodes.actionOpenRunIt', defaultMessage: 'Open Run it' },
  actionSetUp: { id: 'nodes.actionSetUp', defaultMessage: 'Set up' },
  pinWay: { id: 'nodes.pinWay', defaultMessage: 'New node for this model' },
  pinWayNothing: { id: 'nodes.pinWayNothing', defaultMessage: 'New node for a model' },
  actionDetails: { id: 'nodes.actionDetails', defaultMessage: 'Details' },
  editInPool: { id: 'nodes.editInPool', defaultMessage: 'Edit in your swarm pool' },
  actionEdit: { id: 'nodes.actionEdit', defaultMessage: 'Edit' },
  more: { id: 'nodes.more', defaultMessage: 'More for {name}' },
  keepLoaded: { id: 'nodes.keepLoaded', defaultMessage: 'Keep loaded' },
  duplicate: { id: 'nodes.duplicate', defaultMessage: 'Duplicate' },
  showInRunIt: { id: 'nodes.showInRunIt', defaultMessage: 'Show in Run it' },
  remove: { id: 'nodes.remove', defaultMessage: 'Remove' },
  memfreeThisMac: { id: 'nodeCard.memfreeThisMac', defaultMessage: 'this Mac' },
})
