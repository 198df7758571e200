/** Whether the value of a variable or header of this name does not belong in a file that people open and share. */
export const isSecretName = (name: string): boolean =>
  /KEY|TOKEN|SECRET|PASSWORD|BEARER|(^|_)PASS(WD|PHRASE)?$/i.test(name)
