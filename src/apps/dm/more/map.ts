// A battle map on its way to the Map app.
import { button, el, h } from "../../../core/elements";
import { labelled, numberField, oneOf, textField } from "../../../core/fields";
import { clamp } from "../../../core/geo";
import type { Outcome } from "../../../core/outcome";
import { HEAD_BYTES, pictureSize } from "../../../core/picturesize";
import { packageOf } from "../../../core/settings";
import { makeLink } from "../../../link/link";
import { pickFile } from "../../../link/native";
import type { MapGrid, MapPayload } from "../../map/types";
import { openSendSheet } from "../../shared/linkui";
import { openSheet } from "../../shared/shell";

const LARGEST = 15 * 1_048_576; // bytes
const SIDE_MAX = 8192; // pixels; the Map app takes no more
const CELL_MAX = 2000;

const GRIDS = [
  ["square", "Squares"],
  ["hex-flat", "Hexes, flat top"],
  ["hex-pointy", "Hexes, pointed top"],
  ["none", "No grid"],
] as const;

/** Asks for a picture and its grid, and sends them as the `MapPayload` of apps/map/types. */
export function mapSheet(): void {
  let image = "";
  let type: MapGrid["type"] = "square";
  openSheet(
    "Send a map to Kestrelon Map",
    (body, close) => {
      const told = h("p", { class: "jw-meta", role: "status", text: "No picture chosen." });
      const name = textField("Map name", "", null, { maxlength: 80, placeholder: "The flooded chapel" });
      const cell = numberField("One square or hex, in pixels (empty: align it in Map)", null, null, { max: CELL_MAX });
      const note = textField("Note for the table", "", null, { maxlength: 300 });

      const choose = async () => {
        const file = await pickFile({ accept: "image/png,image/jpeg,image/webp", image: true, maxBytes: LARGEST });
        if (!file.ok) {
          if (!file.cancelled) told.textContent = file.error || "That picture could not be read.";
          return;
        }
        const seen = await lookAt(file.dataUrl ?? "");
        if (!seen.ok) {
          told.textContent = seen.error;
          return;
        }
        image = file.dataUrl ?? "";
        told.textContent = `${file.name} · ${seen.w} x ${seen.h} pixels`;
        name.value ||= file.name
          .replace(/\.[^.]*$/, "")
          .replace(/[_-]+/g, " ")
          .slice(0, 80);
      };
      const pick = button("Choose a picture", () => void choose(), "primary");

      const send = () => {
        if (!image) {
          told.textContent = "Choose a picture first.";
          return pick.focus();
        }
        const px = type === "none" ? 0 : clamp(Number.parseInt(cell.value, 10) || 0, 0, CELL_MAX);
        const payload: MapPayload = {
          name: name.value.trim() || "Battle map",
          image,
          grid: { type, cellPx: px, offsetX: 0, offsetY: 0, feet: 5 },
          notes: note.value.trim(),
        };
        close();
        const env = makeLink("map", payload, { from: packageOf("dm"), title: payload.name });
        openSendSheet(env, { appId: "dm", to: ["map"], codeOk: false });
      };

      const grids = oneOf("Grid", GRIDS, type, (picked) => {
        type = picked;
      });
      grids.classList.add("dm-kinds", "two");
      body.classList.add("jw-stack");
      body.append(
        el(
          "p",
          "jw-prose",
          "Pick a battle map picture. Kestrelon Map shows it on the table at a true one-inch grid. If the picture has squares drawn on it, say how wide one is (in the picture's pixels) and Map lines its grid up with them.",
        ),
        pick,
        told,
        labelled(name),
        h("div", null, [el("span", "jw-label", "Grid on the picture"), grids]),
        labelled(cell),
        labelled(note),
        h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button("Send", send, "primary")]),
      );
    },
    { wide: true },
  );
}

/** The size of a picture that the Map app will take, or why it will not. */
async function lookAt(dataUrl: string): Promise<Outcome<{ w: number; h: number }>> {
  const [, letters] = /^data:image\/(?:png|jpeg|webp);base64,(.*)$/s.exec(dataUrl) ?? [];
  if (!letters) return { ok: false, error: "That is not a PNG, JPEG or WebP picture." };
  // Before it is decoded: that takes as much memory as the picture has pixels.
  const head = Uint8Array.from(atob(letters.slice(0, ((HEAD_BYTES / 3) * 4) & ~3)), (letter) => letter.charCodeAt(0));
  const size = pictureSize(head);
  if (size && Math.max(size.w, size.h) > SIDE_MAX) {
    return {
      ok: false,
      error: `That picture is ${size.w} x ${size.h} px. Maps can be up to ${SIDE_MAX} px a side - make it smaller and try again.`,
    };
  }
  try {
    const picture = new Image();
    picture.src = dataUrl;
    await picture.decode();
    return { ok: true, w: picture.naturalWidth, h: picture.naturalHeight };
  } catch {
    return { ok: false, error: "That picture could not be opened." };
  }
}
