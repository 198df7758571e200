/** How the models of a build choose their words. What is missing is left to each model. */
export interface RunSampling {
  temperature?: number
  topP?: number
  topK?: number
  minP?: number
  repeatPenalty?: number
}
