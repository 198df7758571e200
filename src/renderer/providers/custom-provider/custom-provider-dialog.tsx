import { DialogContent, DialogHeader, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { FormDialog } from '../../foundation/kit/form-dialog.tsx'
import { CustomProviderForm, type CustomProviderFormProps } from './custom-provider-form.tsx'

/** The form in a dialog, which a press beside it does not close: too much may have been typed. */
export const CustomProviderDialog = ({
  title,
  onClose,
  ...form
}: { title: string; onClose: () => void } & Omit<CustomProviderFormProps, 'onCancel'>) => (
  <FormDialog onClose={onClose}>
    <DialogContent
      data-testid="custom-provider-dialog"
      aria-describedby={undefined}
      className="sm:max-w-[600px]"
      onInteractOutside={(event) => event.preventDefault()}
    >
      <DialogHeader>
        <DialogTitle className="whitespace-pre-wrap">{title}</DialogTitle>
      </DialogHeader>
      <CustomProviderForm {...form} onCancel={onClose} />
    </DialogContent>
  </FormDialog>
)
