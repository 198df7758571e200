import type { ModelDownloadProgress, ModelsListing } from '../../../shared/protocol/mlx-engine/models.ts'
import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import { type MacNodeId, onMac } from './on-mac.ts'

export const listEngineModels = (nodeId?: MacNodeId): Promise<ModelsListing> =>
  askEngine('_marlo/unstable/mlxEngine/modelsList', onMac(nodeId))

export async function deleteEngineModel(modelId: string, nodeId?: MacNodeId): Promise<void> {
  await askEngine('_marlo/unstable/mlxEngine/modelDelete', { modelId, ...onMac(nodeId) })
}

const downloadOrder =
  (verb: 'download' | 'downloadCancel' | 'downloadPause' | 'downloadResume') =>
  async (repoId: string, nodeId?: MacNodeId): Promise<void> => {
    await askEngine(`_marlo/unstable/mlxEngine/${verb}`, { repoId, ...onMac(nodeId) })
  }

export const startModelDownload = downloadOrder('download')
export const cancelModelDownload = downloadOrder('downloadCancel')
export const pauseModelDownload = downloadOrder('downloadPause')
export const resumeModelDownload = downloadOrder('downloadResume')

export const readDownloadProgress = async (repoId: string, nodeId?: MacNodeId): Promise<ModelDownloadProgress | null> =>
  (await askEngine('_marlo/unstable/mlxEngine/downloadProgress', { repoId, ...onMac(nodeId) })).progress ?? null

export const readBrowseFilters = (nodeId?: MacNodeId) =>
  askEngine('_marlo/unstable/mlxEngine/browseFilters', onMac(nodeId))

export const readModelCard = (repoId: string, nodeId?: MacNodeId) =>
  askEngine('_marlo/unstable/mlxEngine/modelCard', { repoId, ...onMac(nodeId) })

interface BrowseQuery {
  sort: string
  query?: string | null
  author?: string | null
  quant?: string | null
  arch?: string | null
  cursor?: string | null
  limit?: number | null
}

export const browseModels = ({ sort, query, author, quant, arch, cursor, limit }: BrowseQuery, nodeId?: MacNodeId) =>
  askEngine('_marlo/unstable/mlxEngine/browse', {
    sort,
    ...(query && { query }),
    ...(author && { author }),
    ...(quant && { quant }),
    ...(arch && { arch }),
    ...(cursor != null && { cursor }),
    ...(limit != null && { limit }),
    ...onMac(nodeId),
  })
