// The list of campaigns: to switch, add, rename and delete.
import { button, el, h } from "../../../core/elements";
import { counted } from "../../../core/words";
import { confirmSheet, openSheet, toast } from "../../shared/shell";
import { addCampaign, campaign, deleteCampaign, renameCampaign, S, switchCampaign } from "../store";
import type { Campaign } from "../types";
import { askName } from "../ui";

/** Opens the list of campaigns: to switch, add, rename and delete. */
export function campaignSheet(): void {
  openSheet("Campaigns", (body, close) => {
    const choose = async ({ id, name }: Campaign) => {
      if (id !== S.active && !(await switchCampaign(id))) return;
      close();
      if (id !== opened) toast(`Now running "${name}".`, { kind: "ok" });
    };
    const opened = S.active;
    const lineOf = (one: Campaign) => {
      const isOpen = one.id === opened;
      const pick = button(one.name, () => void choose(one));
      pick.ariaLabel = `${isOpen ? "Open now:" : "Open"} ${one.name}`;
      if (isOpen) pick.ariaCurrent = "true";
      const rename = button(
        "Rename",
        () => {
          close();
          nameSheet("Rename the campaign", one.name, (name) => void renameCampaign(one.id, name));
        },
        "quiet",
      );
      rename.ariaLabel = `Rename ${one.name}`;
      return h("li", { class: isOpen && "jw-here" }, [pick, rename]);
    };
    const add = () => {
      close();
      nameSheet("New campaign", "", async (name) => {
        if (await addCampaign(name)) toast(`Started "${name}".`, { kind: "ok" });
      });
    };
    const remove = () => {
      close();
      void askToDelete();
    };
    body.classList.add("jw-stack");
    body.append(
      el("p", "jw-meta", "Each campaign keeps its own party, fight, encounters, sessions and notebook."),
      h("ul", { class: "jw-list dm-campaigns" }, S.campaigns.map(lineOf)),
      h("div", { class: "jw-row" }, [
        button("New campaign", add, "primary"),
        campaign() && button("Delete this campaign", remove, "danger"),
      ]),
    );
  });
}

async function askToDelete(): Promise<void> {
  const open = campaign();
  if (!open) return;
  const { id, name } = open;
  const what = [
    `Its party (${counted(S.party.length, "hero", "heroes")})`,
    "its fight",
    counted(S.encounters.length, "encounter"),
    counted(S.sessions.length, "session"),
  ].join(", ");
  const notes = counted(S.notes.length, "notebook entry", "notebook entries");
  const isSure = await confirmSheet(
    `Delete "${name}"?`,
    `${what} and ${notes} are deleted from this device. Back up first if you might want them.`,
    { yes: "Delete it", danger: true },
  );
  if (isSure && (await deleteCampaign(id))) toast(`Deleted "${name}".`, { kind: "ok" });
}

/** Asks for a campaign's name. */
const nameSheet = (title: string, value: string, onDone: (name: string) => void): void =>
  askName(title, { value, max: 80, placeholder: "The Drowned Bell", ok: "Save" }, onDone);
