import { serve } from '../serve.ts'
import { createDocumentsServer } from './documents-server.ts'

void serve(createDocumentsServer(), async () => {})
