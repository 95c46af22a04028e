// The table server: serves the pages to this computer and to the players' phones, and knows who is the DM and who plays.
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { createAdaptorServer, type HttpBindings } from "@hono/node-server";
import { type Context, Hono } from "hono";
import { HTTPException } from "hono/http-exception";
import type { BoardState } from "../src/core/board/types";
import type { WayIn } from "../src/core/bus/answers";
import type { WhoAmI } from "../src/core/bus/types";
import { networkOrigins } from "./addresses";
import { tableApi } from "./api";
import { openBoard } from "./board";
import { openCampaign } from "./campaign";
import { type Characters, openCharacters } from "./characters";
import { clearUnfinished } from "./disk";
import { serveFiles } from "./files";
import { takeFolder } from "./folder";
import { openGifts } from "./gifts";
import { openHandouts } from "./handouts";
import { type Hook, throughHook } from "./hook";
import { type Guest, openKeys } from "./keys";
import { openNumbers } from "./numbers";
import { openPacks } from "./packs";
import { openPasses } from "./passes";
import { openPeople } from "./people";
import { openPost, type Post } from "./post";
import { openRecording } from "./recording";
import { openRelay, type Relay } from "./relay";
import { OTHERS } from "./seats";
import { openSession } from "./session";
import { openTokenPictures, TOKENS } from "./tokenpictures";
import { openUploads } from "./uploads";
import { openWorldMap, WORLDMAP } from "./worldmap";

const PROJECT = join(import.meta.dirname, "..");

/** Under this address the DM gets the window that leads the table, and everybody else the Player. */
const START_PAGE = "/index.html";
const DM_PAGE = "/cockpit.html";

/** Put on the address of a player who was let in: the page then opens joined to the table. */
const ARRIVAL_MARK = "#jw-joined";

/** How long a closing server waits for the requests that it has begun to answer. */
const LAST_ANSWERS_MS = 2000;

/** How long a request may take to arrive: the largest upload over a slow network. */
const ARRIVAL_MS = 30 * 60_000;

export interface ServerOptions {
  port: number; // 0 takes a free one
  dataDir: string; // the table's own folder: keys, characters, uploads
  pages?: string; // folder of the built pages
  host?: string; // the address to listen at; "" for all, so that phones reach it
  hook?: Hook; // for tests
}

export interface TableServer {
  port: number;
  url: string; // for this computer, without a slash at the end
  playerKey: string;
  dmKey: string;
  characters: Characters;
  board: BoardState; // as the table has it now
  /** Sends a message of the table's own to its windows. */
  tell: Post["tell"];
  /** Ends every connection and answers once all is written. */
  close: () => Promise<void>;
}

type Ask = Context<{ Bindings: HttpBindings }>;

const addressOf = (c: Ask) => c.env.incoming.socket.remoteAddress ?? "";

function listen(server: Server, port: number, host: string): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen({ port, ...(host && { host }) }, () => {
      server.off("error", reject);
      resolve((server.address() as AddressInfo).port);
    });
  });
}

const isDiskFull = (failure: unknown) => (failure as NodeJS.ErrnoException).code === "ENOSPC";

/** In words what keeps a table from starting; the failure itself when it says so already. */
function inWords(failure: unknown, folder: string): unknown {
  const { code = "", syscall } = failure as NodeJS.ErrnoException;
  if (isDiskFull(failure)) return new Error("the disk is full. Make some room and start again.");
  const isLocked = ["EACCES", "EPERM", "EROFS"].includes(code) && syscall !== "listen";
  if (isLocked) return new Error(`nothing can be written in its folder ${folder}. Make that yours and start again.`);
  return failure;
}

/** Starts a table. Rejects when the port is taken or its folder cannot be used. */
export async function startServer(options: ServerOptions): Promise<TableServer> {
  let leaveFolder = async () => {};
  try {
    leaveFolder = await takeFolder(options.dataDir);
    return await open(options, leaveFolder);
  } catch (failure) {
    await leaveFolder();
    throw inWords(failure, options.dataDir);
  }
}

async function open(options: ServerOptions, leaveFolder: () => Promise<void>): Promise<TableServer> {
  const { dataDir, pages = join(PROJECT, "dist"), host = "127.0.0.1", hook } = options;
  await clearUnfinished(dataDir);
  const keys = await openKeys(dataDir);
  const { guestOf, admit } = openPasses(keys);
  const characters = await openCharacters(dataDir);
  const uploads = await openUploads(dataDir, pages);
  const pictures = await openTokenPictures(dataDir);
  const board = await openBoard(dataDir);
  // Boards from before tokens named their pictures.
  if (board.isKnown() && board.board.minis.some(({ img }) => img?.startsWith("data:")))
    await board.apply(await pictures.take({ t: "state:full", s: board.board })).kept;
  const campaign = await openCampaign(dataDir);
  const handouts = await openHandouts(dataDir, campaign.id);
  const worldMap = await openWorldMap(dataDir);
  const post: Post = openPost(board, characters, { pictures, handouts }, () => relay);
  const shareOf = ({ device, role }: Guest) =>
    role === "dm" ? null : characters.seated().has(device) ? device : OTHERS;
  const relay: Relay = openRelay(post.wholeBoard, Date.now, { shareOf, numbers: await openNumbers(dataDir) });
  const files = serveFiles([{ at: "", folder: pages }]);
  const assets = serveFiles([
    { at: "assets", folder: uploads.folder },
    { at: TOKENS, folder: pictures.folder },
    { at: WORLDMAP, folder: worldMap.folder, only: /\.(?:png|jpe?g|webp|gif)$/i },
  ]);
  const app = new Hono<{ Bindings: HttpBindings }>();
  app.onError((failure, c) => {
    if (failure instanceof HTTPException) return failure.getResponse();
    console.error("[kestrelon]", c.req.method, c.req.path, failure.message);
    return c.json({ error: isDiskFull(failure) ? "the table's disk is full" : "the table could not do that" }, 500);
  });
  if (hook) app.use("/api/*", throughHook(hook));

  // No window hears any more what a closing table takes, and nobody would know.
  let isClosing = false;
  app.use("/api/bus", async (c, next) => (isClosing ? c.json({ error: "the table is closing" }, 503) : next()));

  app.get("/api/whoami", (c) => {
    c.header("Cache-Control", "no-store");
    const key = c.req.query("key");
    if (key === undefined) {
      const role = guestOf(c)?.role;
      return c.json<WhoAmI>(role ? { role } : {});
    }
    const found = keys.open(key, addressOf(c));
    if (found === "locked") return c.json<WhoAmI>({ locked: true });
    if (found === "wrong") return c.json({ error: "this table does not know that key" }, 403);
    return c.json<WhoAmI>({ role: found });
  });

  app.get("/api/way-in", (c) => {
    if (guestOf(c)?.role !== "dm") return c.json({ error: "only the DM can do that" }, 403);
    c.header("Cache-Control", "no-store");
    const origins = host ? [`http://${host}:${port}`] : networkOrigins(port);
    return c.json<WayIn>({ addresses: origins.map((origin) => `${origin}/?key=${keys.player}`) });
  });

  const table = {
    relay,
    post,
    characters,
    uploads,
    session: await openSession(dataDir),
    packs: openPacks(dataDir),
    people: await openPeople(dataDir, characters.seated),
    gifts: openGifts(characters, post.tell),
    campaign,
    handouts,
    recording: await openRecording(dataDir),
    worldMap,
  };
  app.route("/", tableApi(table, guestOf, shareOf));
  app.all("/api/*", (c) => c.json({ error: "this table has no such service" }, 404));

  app.get("/assets/manifest.json", (c) => {
    if (guestOf(c)?.role !== "dm") return c.text("This list is for the DM.", guestOf(c) ? 403 : 404);
    c.header("Cache-Control", "no-store");
    return c.json({ assets: uploads.list() });
  });

  app.get("*", async (c) => {
    const url = new URL(c.req.url);
    const key = url.searchParams.get("key");
    if (key !== null) {
      const found = keys.open(key, addressOf(c));
      // That page says what is wrong, and takes the right link or code.
      if (found === "wrong") return c.redirect("/connect.html#refused");
      if (found === "locked") return c.redirect("/connect.html#locked");
      admit(c, found);
      // The key leaves the address, so that it is in no bookmark, picture of the screen or history.
      url.searchParams.delete("key");
      return c.redirect(`${url.pathname.replace(/^\/+/, "/")}${url.search}${ARRIVAL_MARK}`);
    }
    const { headers } = c.req.raw;
    const isForDm = url.pathname === START_PAGE && guestOf(c)?.role === "dm";
    const found =
      (isForDm && (await files(DM_PAGE, headers))) ||
      (await files(url.pathname, headers)) ||
      (guestOf(c) && (await assets(url.pathname, headers)));
    return found || c.text("There is no such page at this table.", 404);
  });

  const server = createAdaptorServer({
    fetch: app.fetch,
    serverOptions: { requestTimeout: ARRIVAL_MS },
  }) as Server;
  // A browser silently repeats a request whose connection breaks when that connection was used before.
  if (hook) server.maxRequestsPerSocket = 1;
  const port = await listen(server, options.port, host);
  return {
    port,
    url: `http://${host === "127.0.0.1" ? host : "localhost"}:${port}`,
    playerKey: keys.player,
    dmKey: keys.dm,
    characters,
    board: board.board,
    tell: post.tell,
    close: async () => {
      isClosing = true;
      relay.close();
      await new Promise((done) => {
        server.close(done);
        server.closeIdleConnections();
        setTimeout(() => server.closeAllConnections(), LAST_ANSWERS_MS).unref();
      });
      await post.close();
      await board.close();
      await leaveFolder();
    },
  };
}
