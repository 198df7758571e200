import { basename } from 'node:path'
import type { Recipe } from '../../../src/shared/protocol/recipes.ts'
import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { wordsOf } from '../world/conversation.ts'
import { fullPath } from '../world/folders.ts'
import {
  decodeRecipe,
  encodeRecipe,
  findRecipe,
  listRecipes,
  parseRecipe,
  recipeText,
  removeRecipe,
  saveRecipe,
  setSlashCommand,
} from '../world/recipes.ts'
import { removeSchedule, saveSchedule, scheduleOf } from '../world/schedules.ts'

/** Characters that nobody sees but a model reads. */
const HIDDEN = /[\u{E0000}-\u{E007F}\u200B-\u200F\u202A-\u202E\u2060-\u2064]/u

export function recipeMethods({ world }: Engine): Area {
  return {
    '_marlo/unstable/recipes/encode': ({ recipe }) => ({ deeplink: encodeRecipe(recipe) }),
    '_marlo/unstable/recipes/decode': ({ deeplink }) => ({ recipe: decodeRecipe(deeplink) }),
    '_marlo/unstable/recipes/scan': ({ recipe }) => ({ has_security_warnings: HIDDEN.test(JSON.stringify(recipe)) }),
    '_marlo/unstable/recipes/parse': ({ content }) => ({ recipe: parseRecipe(content) }),
    '_marlo/unstable/recipes/to-yaml': ({ recipe }) => ({ yaml: recipeText(recipe) }),
    '_marlo/unstable/recipes/create': ({ sessionId }) => {
      const { facts, entries } = world.sessions.get(sessionId)
      const prompts = entries.flatMap(({ update }) =>
        update.sessionUpdate === 'user_message_chunk' ? [wordsOf([update.content])] : [],
      )
      const recipe: Recipe = {
        version: '1.0.0',
        title: facts.title ?? 'New recipe',
        description: `Drafted from the chat “${facts.title ?? facts.id}”.`,
        instructions: 'Work through the request step by step, and say what you did.',
        prompt: prompts[0] ?? '',
      }
      return { recipe }
    },
    '_marlo/unstable/recipes/save': ({ recipe, id }) => {
      const path = saveRecipe(world, recipe, id)
      return { id: id ?? basename(path, '.yaml'), file_name: basename(path), file_path: path }
    },
    '_marlo/unstable/recipes/list': ({ working_dir }) => ({
      recipes: listRecipes(world, working_dir && fullPath(working_dir)).map((saved) => ({
        ...saved,
        schedule_cron: scheduleOf(world, saved.file_path)?.cron ?? null,
      })),
    }),
    '_marlo/unstable/recipes/delete': ({ id }) => {
      const { file_path } = findRecipe(world, id)
      removeRecipe(world, id)
      const job = scheduleOf(world, file_path)
      if (job) removeSchedule(world, job.id)
    },
    '_marlo/unstable/recipes/schedule': ({ id, cron_schedule, working_dir }) => {
      const { file_path, recipe } = findRecipe(world, id)
      const job = scheduleOf(world, file_path)
      if (cron_schedule)
        saveSchedule(world, {
          id: job?.id ?? id,
          source: file_path,
          recipe,
          cron: cron_schedule,
          workingDir: fullPath(working_dir),
        })
      else if (job) removeSchedule(world, job.id)
    },
    '_marlo/unstable/recipes/slash-command': ({ id, slash_command }) => {
      findRecipe(world, id)
      setSlashCommand(world, id, slash_command)
    },
  }
}
