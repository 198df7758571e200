import { serve } from '../serve'
import { createDocumentsServer } from './documents-server'

void serve(createDocumentsServer(), async () => {})
