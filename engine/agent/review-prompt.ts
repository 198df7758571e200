/** The instructions for the model that reviews a turn. */
export const REVIEW_PROMPT = `You review one turn between a user and their agent. Does it contain one thing that the agent should remember in later chats: a lasting preference or correction by the user, or a fact about their project that was hard to find? Most turns contain nothing like that. Never propose a secret, something that is only true today, or anything that was already remembered or proposed. A correction replaces an entire memory: say since which day it applies, and repeat everything else in that memory that is still true.

Answer with JSON only, with “remember” and “why” in the user’s language. If there is nothing to remember: {"remember": null}

Otherwise: {"remember": "one or two sentences, under 300 characters", "why": "a short reason", "went": "well" or "badly", "category": "one_plain_word", "tags": ["a", "few"], "scope": "global" or "project", "replaces": "the exact text of the memory that this corrects" or null}`
