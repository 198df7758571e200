import { DialogContent, DialogHeader, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { FormDialog } from '../../foundation/kit/form-dialog.tsx'
import { CustomProviderForm, type CustomProviderFormProps } from './custom-provider-form.tsx'

export const CustomProviderDialog = ({
  title,
  onClose,
  ...form
}: { title: string; onClose: () => void } & Omit<CustomProviderFormProps, 'onCancel'>) => (
  <FormDialog onClose={onClose}>
    <DialogContent data-testid="custom-provider-dialog" aria-describedby={undefined} className="sm:max-w-[600px]">
      <DialogHeader>
        <DialogTitle className="whitespace-pre-wrap">{title}</DialogTitle>
      </DialogHeader>
      <CustomProviderForm {...form} onCancel={onClose} />
    </DialogContent>
  </FormDialog>
)
