import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const cronPickerMessages = defineMessages<{
  every: NoValues
  mode: NoValues
  minute: NoValues
  hour: NoValues
  day: NoValues
  week: NoValues
  month: NoValues
  quarter: NoValues
  year: NoValues
  custom: NoValues
  cronExpression: NoValues
  emptyCronError: NoValues
  invalidDayOfMonth: { max: number }
  inMonth: NoValues
  startingMonth: NoValues
  january: NoValues
  february: NoValues
  march: NoValues
  april: NoValues
  may: NoValues
  june: NoValues
  july: NoValues
  august: NoValues
  september: NoValues
  october: NoValues
  november: NoValues
  december: NoValues
  onDay: NoValues
  on: NoValues
  sunday: NoValues
  monday: NoValues
  tuesday: NoValues
  wednesday: NoValues
  thursday: NoValues
  friday: NoValues
  saturday: NoValues
  at: NoValues
  atMinute: NoValues
  atSecond: NoValues
}>({
  every: { id: 'cronPicker.every', defaultMessage: 'Every' },
  mode: { id: 'cronPicker.mode', defaultMessage: 'Mode' },
  minute: { id: 'cronPicker.minute', defaultMessage: 'Minute' },
  hour: { id: 'cronPicker.hour', defaultMessage: 'Hour' },
  day: { id: 'cronPicker.day', defaultMessage: 'Day' },
  week: { id: 'cronPicker.week', defaultMessage: 'Week' },
  month: { id: 'cronPicker.month', defaultMessage: 'Month' },
  quarter: { id: 'cronPicker.quarter', defaultMessage: 'Quarter' },
  year: { id: 'cronPicker.year', defaultMessage: 'Year' },
  custom: { id: 'cronPicker.custom', defaultMessage: 'Custom cron' },
  cronExpression: { id: 'cronPicker.cronExpression', defaultMessage: 'Cron expression' },
  emptyCronError: { id: 'cronPicker.emptyCronError', defaultMessage: 'Cron expression cannot be empty' },
  invalidDayOfMonth: { id: 'cronPicker.invalidDayOfMonth', defaultMessage: 'Day must be between 1 and {max}' },
  inMonth: { id: 'cronPicker.inMonth', defaultMessage: 'in' },
  startingMonth: { id: 'cronPicker.startingMonth', defaultMessage: 'starting month' },
  january: { id: 'cronPicker.january', defaultMessage: 'January' },
  february: { id: 'cronPicker.february', defaultMessage: 'February' },
  march: { id: 'cronPicker.march', defaultMessage: 'March' },
  april: { id: 'cronPicker.april', defaultMessage: 'April' },
  may: { id: 'cronPicker.may', defaultMessage: 'May' },
  june: { id: 'cronPicker.june', defaultMessage: 'June' },
  july: { id: 'cronPicker.july', defaultMessage: 'July' },
  august: { id: 'cronPicker.august', defaultMessage: 'August' },
  september: { id: 'cronPicker.september', defaultMessage: 'September' },
  october: { id: 'cronPicker.october', defaultMessage: 'October' },
  november: { id: 'cronPicker.november', defaultMessage: 'November' },
  december: { id: 'cronPicker.december', defaultMessage: 'December' },
  onDay: { id: 'cronPicker.onDay', defaultMessage: 'on day' },
  on: { id: 'cronPicker.on', defaultMessage: 'on' },
  sunday: { id: 'cronPicker.sunday', defaultMessage: 'Sunday' },
  monday: { id: 'cronPicker.monday', defaultMessage: 'Monday' },
  tuesday: { id: 'cronPicker.tuesday', defaultMessage: 'Tuesday' },
  wednesday: { id: 'cronPicker.wednesday', defaultMessage: 'Wednesday' },
  thursday: { id: 'cronPicker.thursday', defaultMessage: 'Thursday' },
  friday: { id: 'cronPicker.friday', defaultMessage: 'Friday' },
  saturday: { id: 'cronPicker.saturday', defaultMessage: 'Saturday' },
  at: { id: 'cronPicker.at', defaultMessage: 'at' },
  atMinute: { id: 'cronPicker.atMinute', defaultMessage: 'at minute' },
  atSecond: { id: 'cronPicker.atSecond', defaultMessage: 'at second' },
})
