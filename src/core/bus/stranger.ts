// Asked before a page joins: a table that does not know a browser answers it nothing but refusals.
import { giveUpAfter } from "../patience";

const ANSWER_MS = 4000;

/** Whether the table says that it does not know this device. One that does not answer has not said so. */
export async function isStranger(): Promise<boolean> {
  try {
    const answer = await fetch("/api/whoami", { cache: "no-store", signal: giveUpAfter(ANSWER_MS) });
    return answer.ok && !(await answer.json()).role;
  } catch {
    return false;
  }
}
