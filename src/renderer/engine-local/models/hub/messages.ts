import { defineMessages } from '../../../../i18n/define-messages.ts'

export const hubMessages = defineMessages({
  hubTitle: { id: 'mlxModels.hubTitle', defaultMessage: 'Hugging Face — MLX models' },
  browser: { id: 'mlxModels.browser', defaultMessage: 'Hugging Face browser' },
  search: { id: 'mlxModels.search', defaultMessage: 'Search' },
  searchPlaceholder: { id: 'mlxModels.searchPlaceholder', defaultMessage: 'Search MLX models by name…' },
  searchLabel: { id: 'mlxModels.searchLabel', defaultMessage: 'Search Hugging Face' },
  sort: { id: 'mlxModels.sort', defaultMessage: 'Sort' },
  topDownloads: { id: 'mlxModels.topDownloads', defaultMessage: 'Top downloads' },
  latest: { id: 'mlxModels.latest', defaultMessage: 'Latest' },
  vocabularyStale: { id: 'mlxModels.vocabularyStale', defaultMessage: 'vocabulary may be stale' },
  vocabularyStaleTitle: {
    id: 'mlxModels.vocabularyStaleTitle',
    defaultMessage: 'Vocabulary refresh failed — serving the previous crawl. {error}',
  },
  vocabularyMissing: {
    id: 'mlxModels.vocabularyMissing',
    defaultMessage: 'filter vocabulary unavailable — free text still works',
  },
  vocabularyUnread: { id: 'mlxModels.vocabularyUnread', defaultMessage: 'Could not load the filter vocabularies.' },
  loading: { id: 'mlxModels.loading', defaultMessage: 'loading' },
  browseFailed: { id: 'mlxModels.browseFailed', defaultMessage: 'Browse failed' },
  loadMore: { id: 'mlxModels.loadMore', defaultMessage: 'Load more' },
  filtersNote: {
    id: 'mlxModels.filtersNote',
    defaultMessage:
      'Filters match Hugging Face tags server-side — type in a filter to search its vocabulary, or apply any free text. A model whose quant appears only in its name is excluded by those filters but still findable via search. Click a row for its full model card.',
  },
  filtersNoteSampled: {
    id: 'mlxModels.filtersNoteSampled',
    defaultMessage:
      'Filters match Hugging Face tags server-side — vocabularies sampled live from {repos, plural, one {# MLX repo} other {# MLX repos}}; type in a filter to search them, or apply any free text. A model whose quant appears only in its name is excluded by those filters but still findable via search. Click a row for its full model card.',
  },
  downloadTo: { id: 'mlxModels.downloadTo', defaultMessage: 'Download to' },
  activeDownloads: { id: 'mlxModels.activeDownloads', defaultMessage: 'Active downloads' },
})

export const filterMessages = defineMessages({
  author: { id: 'mlxModels.author', defaultMessage: 'Provider' },
  quant: { id: 'mlxModels.quant', defaultMessage: 'Quant' },
  arch: { id: 'mlxModels.arch', defaultMessage: 'Arch' },
  narrowAuthor: {
    id: 'mlxModels.narrowAuthor',
    defaultMessage: 'Type to filter {count, plural, one {# provider} other {# providers}}…',
  },
  narrowQuant: {
    id: 'mlxModels.narrowQuant',
    defaultMessage: 'Type to filter {count, plural, one {# quant} other {# quants}}…',
  },
  narrowArch: {
    id: 'mlxModels.narrowArch',
    defaultMessage: 'Type to filter {count, plural, one {# arch} other {# archs}}…',
  },
  filterUse: { id: 'mlxModels.filterUse', defaultMessage: 'Use “{text}”' },
  filterSearch: { id: 'mlxModels.filterSearch', defaultMessage: 'Search {filter}' },
  filterOptions: { id: 'mlxModels.filterOptions', defaultMessage: '{filter} options' },
  filterNoMatches: { id: 'mlxModels.filterNoMatches', defaultMessage: 'No matches.' },
  filterAll: { id: 'mlxModels.filterAll', defaultMessage: '{filter}: all' },
  filterValue: { id: 'mlxModels.filterValue', defaultMessage: '{filter}: {value}' },
  filterLabel: { id: 'mlxModels.filterLabel', defaultMessage: '{chosen} — {filter} filter' },
  filterChange: { id: 'mlxModels.filterChange', defaultMessage: '{filter}: {value} — click to change' },
  filterClear: { id: 'mlxModels.filterClear', defaultMessage: 'Clear {filter} filter' },
})

export const hitMessages = defineMessages({
  hits: { id: 'mlxModels.hits', defaultMessage: 'Hugging Face MLX models' },
  model: { id: 'mlxModels.model', defaultMessage: 'Model' },
  publisher: { id: 'mlxModels.publisher', defaultMessage: 'Publisher' },
  licence: { id: 'mlxModels.licence', defaultMessage: 'Licence' },
  size: { id: 'mlxModels.size', defaultMessage: 'Size' },
  downloads: { id: 'mlxModels.downloads', defaultMessage: 'Downloads' },
  likes: { id: 'mlxModels.likes', defaultMessage: 'Likes' },
  created: { id: 'mlxModels.created', defaultMessage: 'Created' },
  downloadCount: {
    id: 'mlxModels.downloadCount',
    defaultMessage: '{count, plural, one {# download} other {# downloads}}',
  },
  likeCount: { id: 'mlxModels.likeCount', defaultMessage: '{count, plural, one {# like} other {# likes}}' },
  openCard: { id: 'mlxModels.openCard', defaultMessage: 'Open model card for {model}' },
  derived: { id: 'mlxModels.derived', defaultMessage: "Derived from the repo's tags or name" },
  sizeTitle: {
    id: 'mlxModels.sizeTitle',
    defaultMessage: 'Repository download size, including weights, tokenizer and configuration',
  },
  sizeUnknown: { id: 'mlxModels.sizeUnknown', defaultMessage: 'Download size unavailable' },
  createdAt: { id: 'mlxModels.createdAt', defaultMessage: 'Created {date}' },
  publishedBy: { id: 'mlxModels.publishedBy', defaultMessage: 'Published by {publisher}' },
  noHits: { id: 'mlxModels.noHits', defaultMessage: 'No matches' },
  noHitsBody: { id: 'mlxModels.noHitsBody', defaultMessage: 'No MLX models match these filters.' },
})

export const cardMessages = defineMessages({
  card: { id: 'mlxModels.card', defaultMessage: 'Model card for {model}' },
  cardFacts: { id: 'mlxModels.cardFacts', defaultMessage: 'Model facts' },
  updated: { id: 'mlxModels.updated', defaultMessage: 'Updated' },
  exactSize: { id: 'mlxModels.exactSize', defaultMessage: 'Size (exact)' },
  exactSizeTitle: { id: 'mlxModels.exactSizeTitle', defaultMessage: 'Exact sum of every file the repo tree lists' },
  openOnHub: { id: 'mlxModels.openOnHub', defaultMessage: 'Open {model} on {host}' },
  closeCard: { id: 'mlxModels.closeCard', defaultMessage: 'Close model card' },
  cardLoading: { id: 'mlxModels.cardLoading', defaultMessage: 'loading model card…' },
  cardFailed: { id: 'mlxModels.cardFailed', defaultMessage: 'Model card failed' },
  cardUnread: { id: 'mlxModels.cardUnread', defaultMessage: 'Could not load the model card.' },
  readmeTruncated: {
    id: 'mlxModels.readmeTruncated',
    defaultMessage: 'This README was truncated — <link>read the full page on {address}</link>',
  },
  noReadme: { id: 'mlxModels.noReadme', defaultMessage: 'This repo has no README.' },
  files: { id: 'mlxModels.files', defaultMessage: 'Files' },
  filesTotal: { id: 'mlxModels.filesTotal', defaultMessage: '{size} total' },
  repoFiles: { id: 'mlxModels.repoFiles', defaultMessage: 'Repository files' },
  file: { id: 'mlxModels.file', defaultMessage: 'File' },
  noFiles: { id: 'mlxModels.noFiles', defaultMessage: 'No files' },
  noFilesBody: { id: 'mlxModels.noFilesBody', defaultMessage: 'The repo tree lists nothing.' },
})

export const downloadMessages = defineMessages({
  download: { id: 'mlxModels.download', defaultMessage: 'Download' },
  downloadModel: { id: 'mlxModels.downloadModel', defaultMessage: 'Download {model}' },
  downloadProgress: { id: 'mlxModels.downloadProgress', defaultMessage: 'Download progress for {model}' },
  pause: { id: 'mlxModels.pause', defaultMessage: 'Pause' },
  pauseModel: { id: 'mlxModels.pauseModel', defaultMessage: 'Pause {model}' },
  resume: { id: 'mlxModels.resume', defaultMessage: 'Resume' },
  resumeModel: { id: 'mlxModels.resumeModel', defaultMessage: 'Resume {model}' },
  cancelDownload: { id: 'mlxModels.cancelDownload', defaultMessage: 'Cancel' },
  cancelModel: { id: 'mlxModels.cancelModel', defaultMessage: 'Cancel {model}' },
  cancelTitle: { id: 'mlxModels.cancelTitle', defaultMessage: 'Cancel and DELETE the partial download from disk' },
  restartedFiles: {
    id: 'mlxModels.restartedFiles',
    defaultMessage: 'restarted from zero: {count, plural, one {# file(s)} other {# file(s)}}',
  },
  downloadFailed: { id: 'mlxModels.downloadFailed', defaultMessage: 'Download failed.' },
  stateDownloading: { id: 'mlxModels.stateDownloading', defaultMessage: 'downloading' },
  statePaused: { id: 'mlxModels.statePaused', defaultMessage: 'paused' },
  stateDone: { id: 'mlxModels.stateDone', defaultMessage: 'done' },
  stateFailed: { id: 'mlxModels.stateFailed', defaultMessage: 'failed' },
})

export const licenceMessages = defineMessages({
  notStated: { id: 'modelLicence.notStated', defaultMessage: 'Not stated' },
  open: { id: 'modelLicence.open', defaultMessage: '{licence} — Open the licence for {model}: {url}' },
  label: { id: 'modelLicence.label', defaultMessage: 'Licence' },
  qwenNotice: {
    id: 'modelLicence.qwenNotice',
    defaultMessage:
      'This model is licensed by Qwen under the Qwen Community License 1.0, between you and Qwen. Its clause 2 asks anyone running a Model as a Service or AI Work Assistant business to obtain a separate licence from Qwen before any commercial use. Read the licence before you download.',
  },
})
