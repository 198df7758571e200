const packages = `${process.cwd()}/node_modules/@modelcontextprotocol`

/** The imports that tests put at the top of their MCP server scripts. */
export const SERVER_IMPORTS = `
import { McpServer } from '${packages}/server/dist/index.mjs'
import { StdioServerTransport } from '${packages}/server/dist/stdio.mjs'`
