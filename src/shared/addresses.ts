/** Where the maker's services answer. Nothing else in Vesk names their hosts. */
export const UPDATE_FEED_URL = 'https://download.quorvane.example/app/quorvane-vevev/'
/** The board on which benchmark results are published, and what it is called. */
export const BENCHMARK_BOARD_NAME = 'quorvane.example'
export const BENCHMARK_BOARD_URL = 'https://www.quorvane.example/api/benchmark-runs'
export const BENCHMARK_TOOLS_URL = 'https://download.quorvane.example/benchmark-tools/'
export const CONTACT_URL = 'https://www.quorvane.example/api/contact'

// What pages open for the person.
export const MAKER_OVERVIEW_URL = 'https://www.quorvane.example/'
export const PRODUCT_PAGE_URL = 'https://www.quorvane.example/vesk'
/** The pages about single features, each by its name. */
export const FEATURE_PAGE_BASE = 'https://www.quorvane.example/vesk/features'
export const QUICK_START_URL = 'https://www.quorvane.example/docs/quickstart'
export const HINTS_GUIDE_URL = 'https://www.quorvane.example/docs/guides/using-marlohints'
export const EXTENSIONS_DIRECTORY_URL = 'https://www.quorvane.example/v1/extensions/'
export const RECIPE_GUIDE_URL = 'https://www.quorvane.example/docs/guides/recipes'
export const MAKER_CONTACT_URL = 'https://www.quorvane.example/contact'
export const MAKER_CONTACT_EMAIL = 'contact@quorvane.example'
export const NRVQX_REPOSITORY_URL = 'https://code.nrvqx.example/nrvqx'
export const COMMUNITY_CHAT_URL = 'https://chat.quorvane.example/invite/vesk'

/** Whether an address is one of those above that nobody has set up yet. */
export const isPlaceholder = (url: string): boolean => /^https?:\/\/([^/]+\.)?(quorvane|nrvqx)\.example(\/|$)/.test(url)

/** The hub of models. Only the engine talks to it; pages open a model's page or its licence there. */
export const MODEL_HUB_URL = 'https://huggingface.co'

/** Where OpenRouter answers, unless the engine's settings name another host. */
export const OPENROUTER_URL = 'https://openrouter.ai'

/** Where the person gets a key for the web search that comes with Vesk. */
export const SERPER_SITE = 'serper.dev'
