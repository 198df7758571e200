import { serve } from '../serve.ts'
import { createDocumentsServer } from './documents-server.ts'

serve(
  () => createDocumentsServer(),
  async () => {},
)
