// Loads the game into the page and starts it. GAME says what belongs to this build: {build, texts, files: {name:
// bytes}, parts: {name: [file]} of what is sent in pieces, later: [name] of the packs that come while the lobby is seen,
// megabytes: sent until then}. All files of a build lie in a folder named after it, so two builds never mix.
const element = id => document.getElementById(id);
const address = name => `${GAME.build}/${name}`;
const phone = matchMedia('(pointer: coarse)'), portrait = matchMedia('(orientation: portrait)');
const apples = /iPhone|iPad|iPod/.test(navigator.userAgent) ||
    /Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1;  // a tablet that says it is a computer

// --- what the page says

const language = /^zh-(TW|HK|Hant)/.test(navigator.language) ? 'zh_TW'
    : { ko: 'ko', ja: 'ja', zh: 'zh_CN' }[navigator.language.slice(0, 2)] || 'en';
const say = text => (GAME.texts[text] && GAME.texts[text][language]) || text;

function show(share) {
    element('share').textContent = `${Math.floor(share * GAME.megabytes)} / ${GAME.megabytes} MB`;
    element('done').style.width = `${share * 100}%`;
}

let halted = false;
function begin(phase) {
    if (!halted) element('phase').textContent = say(phase);
}

// The first reason stays: what follows comes of it.
function halt(phase, hint, button = '다시 열기') {
    if (halted) return;
    halted = true;
    element('cover').className = 'halted';
    element('phase').textContent = say(phase);
    element('hint').textContent = say(hint);
    element('again').textContent = say(button);
    element('again').hidden = false;
}
const RENEW = '브라우저를 최신 버전으로 바꾸거나 다른 브라우저로 열어 주세요.';
const MAKE_ROOM = '다른 앱과 탭을 닫은 뒤 다시 열어 주세요. 저장된 곳부터 이어집니다.';
const halt_for_memory = () => halt('기기의 메모리가 부족합니다', MAKE_ROOM);

function fail(reason) {
    console.error(reason);
    const text = String(reason);
    if (/memory/i.test(text) && !/out of bounds/i.test(text)) halt_for_memory();
    else halt('게임이 멈췄습니다', '다시 열면 저장된 곳부터 이어집니다.');
}

// --- its files

const PAUSE = 2000;  // ms until a broken line is tried again
const patience = tries => Math.min(3000 + 3000 * tries, 30000);  // ms until one on which nothing comes counts as broken
const FIRST = ['game.js', 'game.wasm', 'game.pack', 'unpacker.js'];
const pieces = name => GAME.parts[name] || [name];
const size = names => names.flatMap(pieces).reduce((sum, piece) => sum + GAME.files[piece], 0);
const kept = async () => (self.caches ? caches.open(`game ${GAME.build}`) : null);

// The server has another build than this page, if it has a new page, too.
async function change_build(signal) {
    const page = await fetch('./', { cache: 'reload', signal });
    if (page.ok && !(await page.text()).includes(GAME.build)) location.reload();
}

async function fill(room, body, heard) {
    const reader = body.getReader();
    let at = 0;
    for (let part; !(part = await reader.read()).done; heard(at)) {
        room.set(part.value, at);  // no more than it has room for
        at += part.value.length;
    }
    if (at < room.length) throw new Error('the file is not whole');
}

// Whether a piece came. Each try of it has more patience with the line.
async function bring(piece, room, heard, tries) {
    const cache = await kept().catch(() => null);
    const held = cache && await cache.match(address(piece)).catch(() => null);
    const stop = new AbortController();
    let silence;
    const listen = () => {
        clearTimeout(silence);
        silence = setTimeout(() => stop.abort(), patience(tries));
    };
    try {
        listen();
        const reply = held ||
            await fetch(address(piece), { signal: stop.signal, cache: tries > 1 ? 'reload' : 'default' });
        if (reply.status === 404) await change_build(stop.signal);
        if (!reply.ok) throw new Error(reply.status);
        await fill(room, reply.body, at => {
            listen();
            heard(piece, at);
        });
    } catch (error) {
        console.info(`${piece} did not come:`, error);
        if (held) await cache.delete(address(piece));
        heard(piece, 0, true);
        return false;
    } finally {
        clearTimeout(silence);
    }
    // Where there is no room for it the game runs all the same, with a connection.
    if (cache && !held) await cache.put(address(piece), new Response(room)).catch(() => {});
    return true;
}

// However often the line breaks, what came stays.
async function load(name, heard) {
    const bytes = new Uint8Array(size([name]));
    let at = 0;
    for (const piece of pieces(name)) {
        const room = bytes.subarray(at, at += GAME.files[piece]);
        for (let tries = 1; !await bring(piece, room, heard, tries); ++tries)
            await new Promise(resolve => setTimeout(resolve, PAUSE));
    }
    return bytes;
}

// Hears how much of each piece is there; tells the share of all, which never falls, and whether the line is broken.
function follow(names, tell) {
    const there = {}, whole = size(names);
    let most = 0;
    return (piece, bytes, broken = false) => {
        there[piece] = bytes;
        most = Math.max(most, Object.values(there).reduce((sum, one) => sum + one) / whole);
        tell(most, broken);
    };
}

// What is needed without a connection is there: from now on this build is the one that then opens.
async function keep_build() {
    const cache = await kept();
    if (!cache) return;
    for (const name of Object.keys(GAME.files)) {
        if (!await cache.match(address(name))) await cache.add(address(name));
    }
    const page = await fetch('./');
    if (!(await page.clone().text()).includes(GAME.build)) return;  // that is the next one already
    await cache.add('game.webmanifest');
    await cache.put('./', page);
    for (const name of await caches.keys()) {
        if (name.startsWith('game ') && name !== `game ${GAME.build}`) await caches.delete(name);
    }
}

// A pack: the length of its table, the table as JSON [[name, bytes]], then the files in that order. Each gets memory of
// its own, which is free again once the game has read what it keeps.
function unpack(pack) {
    const length = new DataView(pack.buffer).getUint32(0, true);
    let at = 4 + length;
    for (const [name, size] of JSON.parse(new TextDecoder().decode(pack.subarray(4, at)))) {
        const path = `/game/${name}`;
        Module.FS.mkdirTree(path.slice(0, path.lastIndexOf('/')));
        Module.FS.writeFile(path, pack.slice(at, at + size), { canOwn: true });
        at += size;
    }
}

// --- what the lobby does without

// The game shows how far it is to whoever waits for it.
async function bring_the_rest() {
    const { rest } = Module.host;
    const heard = follow(GAME.later, (share, interrupted) => Object.assign(rest, { share: 0.99 * share, interrupted }));
    try {
        for (const name of GAME.later) unpack(await load(name, heard));
    } catch (error) {
        if (error instanceof RangeError) return halt_for_memory();
        throw error;
    }
    rest.share = 1;
    await keep_build().catch(() => {});
}

// --- the player

// Two open pages would write over each other's player: the second one keeps nothing, and the game says so.
const claim_player = () => (navigator.locks ? lock_player() : name_owner().catch(() => 'refused'));

const lock_player = () => new Promise(resolve => {
    navigator.locks.request('player', { ifAvailable: true }, lock => {
        resolve(lock ? 'ours' : 'busy');
        return lock && new Promise(() => {});  // until the page is closed
    }).catch(() => resolve('refused'));
});

// Only pages that came over TLS have locks. Of others the owner writes his name where all read it, and answers who asks.
// One that was killed does not answer; one that a phone had put to sleep finds another name there, and keeps no more.
async function name_owner() {
    const ANSWERS = 4000;  // ms
    const me = String(Math.random()), written = () => localStorage.getItem('owner') || 'left';
    const hear = (key, act) => addEventListener('storage', event => event.key === key && act());
    const answer = new Promise(resolve => {
        hear('answer', () => resolve(true));
        setTimeout(resolve, ANSWERS, false);
    });
    localStorage.setItem('question', me);
    if (!written().endsWith('left') && await answer) return 'busy';
    const write = name => localStorage.setItem('owner', name), ours = () => written().startsWith(me);
    write(me);
    hear('question', () => ours() && localStorage.setItem('answer', String(Math.random())));
    addEventListener('pagehide', () => ours() && write(`${me} left`));
    addEventListener('pageshow', () => ours() && write(me));
    Module.host.taken = () => !ours();
    return 'ours';
}

// By itself the folder in the browser's database waits for ever for what the browser has given up: for want of room, or
// while nobody saw the page.
function hear_failures(folders) {
    const { syncfs, getDB } = folders;
    let tell;
    folders.syncfs = (mount, reads, done) => {
        let over = false;
        tell = error => {
            if (!over) done(error);
            over = true;
        };
        syncfs(mount, reads, tell);
    };
    folders.getDB = (name, take) => getDB(name, (error, db) => {
        if (db) db.onerror = db.onabort = event => tell(event.target.error || event.type);
        take(error, db);
    });
}

// False where the browser keeps nothing. Nothing may be written then, either: it would take the place of what is there.
async function read_player() {
    const { FS } = Module;
    FS.mkdir('/player');
    if (!self.indexedDB) return false;
    hear_failures(FS.filesystems.IDBFS);
    FS.mount(FS.filesystems.IDBFS, {}, '/player');
    const error = await new Promise(resolve => FS.syncfs(true, resolve));
    if (error) console.warn('what was saved cannot be read:', error);
    return !error;
}

// The player is worth more than a start without a connection.
async function make_room() {
    for (const name of self.caches ? await caches.keys() : []) await caches.delete(name);
}

// Whether the page came from a game server; nothing where it does not answer.
async function ask_server() {
    const late = new Promise(resolve => setTimeout(resolve, 4000));
    const reply = await Promise.race([fetch('api/club').catch(() => null), late]);
    return reply ? (reply.headers.get('Content-Type') || '').startsWith('application/json') : undefined;
}

// For the game, which looks for its server there. What was known holds while the server cannot be asked.
function tell_server(plays) {
    if (plays === undefined) return;
    const tls = location.protocol === 'https:';
    const port = location.port || (tls ? 443 : 80), path = new URL('.', location).pathname.slice(0, -1);
    const text = plays ? `[server]\nhost="${location.hostname}"\nport=${port}\ntls=${tls}\npath="${path}"\n` : '';
    Module.FS.writeFile('/player/game_server.cfg', text);
}

// --- what happens to a page

// The card under the picture may be taken away, on phones often while another app is seen. All is saved: begin anew.
function begin_anew() {
    const anew = performance.getEntriesByType('navigation')[0].type === 'reload';
    if (anew && performance.now() < 20000) return halt('화면을 그릴 수 없습니다', MAKE_ROOM);
    location.reload();
}

function when_seen(act) {
    if (!document.hidden) act();
    else document.addEventListener('visibilitychange', act, { once: true });
}

function watch() {
    element('canvas').addEventListener('webglcontextlost', event => {
        event.preventDefault();
        when_seen(begin_anew);
    });
    element('canvas').addEventListener('contextmenu', event => event.preventDefault());
    // Browsers, their extensions and apps that show pages put scripts of their own into them, which fail, too.
    addEventListener('error', event => {
        if (event.error instanceof WebAssembly.RuntimeError) fail(event.error);
    });
    element('again').addEventListener('click', () => location.reload());
    addEventListener('resize', ask_to_turn);
    ask_to_turn();
    // Apple's browsers take two thumbs on a full screen for typing, and halt the game.
    const turns = 'requestFullscreen' in document.documentElement && !apples;
    say_how_it_turns(turns);
    if (turns) addEventListener('touchend', fill_screen);
}

// Half of a tablet's screen is high, too, and turning does not help it.
const upright = () => phone.matches && portrait.matches && innerWidth > 0.9 * Math.min(screen.width, screen.height);
function ask_to_turn() { element('upright').className = upright() ? 'asks' : ''; }
function say_how_it_turns(by_touch) {
    element('turn_by_touch').textContent =
        say(by_touch ? '화면을 누르면 가로로 바뀝니다.' : '화면 회전 잠금을 풀어야 돌아갑니다.');
}

// A phone's browser gives the game its whole screen at a touch, and turns it, whatever the phone is told. It takes the
// screen back when the player has looked at something else. Within other apps it may refuse both. Of a computer whose
// screen can be touched it takes nothing.
async function fill_screen() {
    const full = matchMedia('(display-mode: fullscreen)').matches;
    if (!phone.matches || full && !portrait.matches) return;
    try {
        if (!full) await document.documentElement.requestFullscreen({ navigationUI: 'hide' });
        await screen.orientation.lock('landscape');
    } catch (error) {
        if (error.name !== 'AbortError') say_how_it_turns(false);  // that one: another touch turns it already
    }
}

// --- the start

// The smallest program that catches an exception, as the game does.
const EXCEPTIONS = new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0, 1, 4, 1, 96, 0, 0, 3, 2, 1, 0, 10, 8, 1, 6, 0, 6, 64, 25,
                                   11, 11]);

const run = (code, bytes, unpacker) => new Promise((resolve, reject) => {
    self.Module = {
        canvas: element('canvas'),
        noInitialRun: true,
        instantiateWasm: (imports, take) => {
            WebAssembly.instantiate(bytes, imports).then(made => take(made.instance, made.module)).catch(reject);
            bytes = null;  // or the file would stay beside the program
            return {};
        },
        onRuntimeInitialized: resolve,
        quit: (status, reason) => {  // out of a frame, too
            if (status) fail(reason);
            throw reason;
        },
        host: {
            player: 'refused',
            taken: () => false,
            rest: { share: 0, interrupted: false },
            unpacker: () => new Worker(URL.createObjectURL(unpacker)),
            upright,
            make_room,
            shown: () => { element('cover').className = 'gone'; },
            over: () => halt('게임을 종료했습니다', ''),
        },
    };
    const script = document.createElement('script');
    script.text = new TextDecoder().decode(code);
    document.body.append(script);
    if (!Module.callMain) reject(new Error('game.js does not run'));
});

async function start() {
    document.documentElement.lang = language.replace('_', '-');
    element('turn').textContent = say('휴대폰을 가로로 돌려 주세요');
    begin('게임을 내려받는 중');
    watch();
    if (!document.createElement('canvas').getContext('webgl2'))
        return halt('이 브라우저는 게임의 3D 화면(WebGL 2)을 그리지 못합니다', RENEW);
    if (!WebAssembly.validate(EXCEPTIONS)) return halt('이 브라우저는 너무 오래되어 게임을 열 수 없습니다', RENEW);
    if (navigator.serviceWorker) navigator.serviceWorker.register('worker.js').catch(() => {});

    const server = ask_server();
    const heard = follow(FIRST, (share, interrupted) => {
        begin(interrupted ? '다운로드가 중단됐습니다. 연결을 확인해 주세요.' : '게임을 내려받는 중');
        show(share);
    });
    let code, program, pack, unpacker;
    try {
        [code, program, pack, unpacker] = await Promise.all(FIRST.map(name => load(name, heard)));
    } catch (error) {
        if (error instanceof RangeError) return halt_for_memory();
        throw error;
    }
    begin('게임을 여는 중');
    await run(code, program, new Blob([unpacker], { type: 'text/javascript' }));
    unpack(pack);
    const claimed = await claim_player();
    Module.host.player = await read_player() ? claimed : 'refused';
    tell_server(await server);
    Module.callMain(['--es', ...(self.switches || [])]);  // a check may have set some
    await bring_the_rest();
}

if (location.hostname === 'localhost') location.hostname = '127.0.0.1';  // one address, one player
else start().catch(fail);
